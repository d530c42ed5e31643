// Says so when the page can't start. It needs no other file: any of them may be the one that is missing.

const messages = new Map([
  ["en", "Daxel Lumaro could not start. Close it and open it again."],
  ["ja", "Daxel Lumaro を起動できませんでした。閉じてから、もう一度開いてください。"],
  ["ko", "Daxel Lumaro을(를) 시작하지 못했습니다. 닫은 다음 다시 여세요."],
  ["zh-CN", "Daxel Lumaro 无法启动。请关闭后重新打开。"],
  ["zh-TW", "Daxel Lumaro 無法啟動。請關閉後重新開啟。"],
]);

addEventListener(
  "error",
  ({ target, message }) => {
    // Pictures may be missing.
    if (target instanceof HTMLScriptElement) showFailure(target.src);
    else if (target === window) showFailure(message);
  },
  true,
);
addEventListener("unhandledrejection", ({ reason }) => showFailure(reason));

/**
 * The screens take the place of the message if they come all the same.
 * @param {unknown} reason
 */
function showFailure(reason) {
  const title = document.querySelector("#root > .loading");
  if (!title || title.nextElementSibling) return;
  const { language } = navigator;
  const known = [language, language.slice(0, 2), language.startsWith("zh") ? "zh-CN" : "en"];
  const shown = known.find((name) => messages.has(name)) ?? "en";
  const message = document.createElement("p");
  message.lang = shown;
  message.style.margin = "2rem 2.75rem";
  message.setAttribute("role", "alert");
  const details = document.createElement("small");
  details.textContent = String(reason);
  message.append(messages.get(shown) ?? "", document.createElement("br"), details);
  title.after(message);
  // The host may go back to the version before. Without it, as in tests, there is nobody to tell.
  /** @type {any} */ (window)._rootProcess?.invoke("notifyStartFailed");
}
