import Webcam 1.0

/// The format menu's question.
PortraitQuestion {
    onConfirmed: {
        camera.forcedVertical = false
        if (verticalEnabled)
            Previewer.saveCurrentFormatWithVertical()
        Zeruzezera.enableVerticalMode = verticalEnabled
        Zeruzezera.cameraRestart()
    }
}
