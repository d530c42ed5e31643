import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { dropStrayClicks } from "./dropStrayClicks.ts";

test.each<[string, string, number]>([
  ["what lies below a menu entry that goes doesn't hear the second press", "Select", 0],
  ["the next one of several equal buttons hears it", "Close", 1],
])("%s", async (_, nameBelow, heard) => {
  const stop = dropStrayClicks(document);
  const place = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => {
    stop();
    place.remove();
  });
  place.style.position = "relative";
  const [below, entry] = [nameBelow, "Close"].map((name) => {
    const button = place.appendChild(document.createElement("button"));
    button.textContent = name;
    button.style.cssText = "position: absolute; inset: 0 auto auto 0; width: 80px; height: 30px";
    return button;
  });
  let count = 0;
  let clickCount = 0;
  below.addEventListener("pointerdown", () => count++);
  below.addEventListener("click", () => clickCount++);
  entry.addEventListener("click", () => entry.remove());
  await userEvent.dblClick(entry);
  expect(count).toBe(heard);
  below.focus();
  await userEvent.keyboard("{Enter}");
  below.click();
  expect(clickCount, "clicks by keys and code count").toBe(heard + 2);
});
