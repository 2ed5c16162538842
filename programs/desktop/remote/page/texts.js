// The desktop program's own texts, in the language in which it showed the code.
const language = new URLSearchParams(location.search).get("language") ?? "English";
const tableOf = async name => (await fetch(`texts/${encodeURIComponent(name)}.json`)).json();
const [english, own] = await Promise.all([tableOf("English"), tableOf(language)]);
const table = { ...english, ...own };  // What the language lacks is shown in English.

export const text = key => table[key];

const ROOT = document.documentElement;
ROOT.lang = { "English": "en", "Chinese-Simplified": "zh-Hans", "Chinese-Traditional": "zh-Hant" }[language] ?? language;
ROOT.dir = language === "ar" ? "rtl" : "ltr";
for (const element of document.querySelectorAll("[data-text]"))
    element.textContent = text(element.dataset.text);
for (const element of document.querySelectorAll("[data-label]"))
    element.ariaLabel = text(element.dataset.label);
