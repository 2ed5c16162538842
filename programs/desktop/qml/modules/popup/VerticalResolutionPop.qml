import Webcam 1.0

/// The format menu's question.
PortraitQuestion {
    onConfirmed: {
        camera.forcedVertical = false
        if (verticalEnabled)
            VirtualZeruzezera.saveCurrentFormatWithVertical()
        Zeruzezera.enableVerticalMode = verticalEnabled
        Zeruzezera.cameraRestart()
    }
}
