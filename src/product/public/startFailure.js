// Says so when the page can't start. It needs no other file: any of them may be the one that is missing.

const messages = {
  en: "Daxel Lumaro could not start. Close it and open it again.",
  ja: "Daxel Lumaro を起動できませんでした。閉じてから、もう一度開いてください。",
  ko: "Daxel Lumaro을(를) 시작하지 못했습니다. 닫은 다음 다시 여세요.",
  "zh-CN": "Daxel Lumaro 无法启动。请关闭后重新打开。",
  "zh-TW": "Daxel Lumaro 無法啟動。請關閉後重新開啟。",
};

addEventListener(
  "error",
  ({ target, message }) => {
    // Pictures may be missing.
    if (target === window || target instanceof HTMLScriptElement) showFailure(message ?? target.src);
  },
  true,
);
addEventListener("unhandledrejection", ({ reason }) => showFailure(reason?.message ?? reason));

/** The screens take the place of the message if they come all the same. */
function showFailure(reason) {
  const title = document.querySelector("#root > .loading");
  if (!title || title.nextElementSibling) return;
  const message = document.createElement("p");
  message.setAttribute("role", "alert");
  message.style.margin = "2rem 2.75rem";
  const { language } = navigator;
  message.lang = language in messages ? language : ({ ja: "ja", ko: "ko", zh: "zh-CN" }[language.slice(0, 2)] ?? "en");
  const details = document.createElement("small");
  details.textContent = String(reason);
  message.append(messages[message.lang], document.createElement("br"), details);
  title.after(message);
}
