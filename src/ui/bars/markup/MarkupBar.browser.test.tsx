/*
 * Uses the bar on a real view in the browser: loads a drawing, recolours it, undoes that, finishes
 * and resumes, then writes a text. The tests share one viewport, opened before the first and
 * closed after the last, so each must stop the markup that it starts. `Bar` shows a plain sentence
 * while there is no markup, which tells a test that drawing has ended.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { MarkupApp } from "#frontend/markup/MarkupApp.ts";
import { PlaceTextTool } from "#frontend/markup/tools/PlaceTextTool.ts";
import { MessageBoxValue } from "#frontend/services/messageBoxes.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { ModalDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import "#ui/kit/theme/font.css";
import { confirmMarkupLoss } from "./confirmMarkupLoss.ts";
import { MarkupBar } from "./MarkupBar.tsx";
import { useMarkup } from "./useMarkup.ts";

let viewport: ScreenViewport;
let close: () => Promise<void>;

beforeAll(async () => {
  ({ viewport, close } = await showBoxes({ "0x21": [0, 0, 0] }));
  // Below the view.
  document.body.style.paddingTop = "220px";
  // The tests bring their own tools into play, so they begin only once the first one is in place.
  await vi.waitUntil(() => VarnixApp.toolAdmin.activeTool?.toolId === "Select", { timeout: 20_000 });
});
afterAll(async () => {
  document.body.style.paddingTop = "";
  await close();
});

function Bar() {
  const markup = useMarkup();
  return markup ? <MarkupBar markup={markup} /> : <p>Nothing is marked up</p>;
}

test("people open a drawing, change it, and take the picture along", async () => {
  const screen = await render(
    <>
      <Bar />
      <ModalDialogRenderer />
    </>,
    { wrapper: ThemeProvider },
  );
  await MarkupApp.start(viewport);
  // Runs from x 10 to 90 at y 50; the click at x 30, y 50 further down is meant to pick it.
  const line = '<line x1="10" y1="50" x2="90" y2="50" stroke="red" stroke-width="4"/>';
  const text = '<text x="10" y="20" font-family="Inter Variable">Ramp</text>';
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 400 200">${line}${text}</svg>`;
  const input = screen.container.querySelector("input[type=file]");
  if (!input) throw new Error("There is no place for a file");
  await userEvent.upload(input, new File([svg], "a.svg", { type: "image/svg+xml" }));
  // Looks the line up anew each time: drawing ends and is resumed in this test, and an element
  // kept from before might no longer be the one on show.
  const getLine = () => MarkupApp.markup?.svgMarkup.querySelector("line");
  await vi.waitUntil(() => getLine(), { timeout: 10_000 });

  await userEvent.click(viewport.vpDiv, { position: { x: 30, y: 50 } });
  await userEvent.click(screen.getByRole("radio", { name: "Blue" }));
  expect(getLine()?.getAttribute("stroke")).toBe("#2f78b8");
  await userEvent.click(screen.getByRole("button", { name: /^Undo/ }));
  await vi.waitFor(() => expect(getLine()?.getAttribute("stroke")).toBe("red"));

  await userEvent.click(screen.getByRole("button", { name: "Done" }));
  await expect.element(screen.getByText("Nothing is marked up")).toBeInTheDocument();
  const picture = screen.getByRole("img", { name: "The view with what you have drawn" });
  // `naturalWidth` is 0 until an image has loaded. The 400 is the width of the view box above.
  await vi.waitUntil(() => (picture.query() as HTMLImageElement | null)?.naturalWidth === 400, { timeout: 10_000 });
  const file = await (await fetch((picture.element() as HTMLImageElement).src)).text();
  // An SVG shown as an image can't use the fonts of its page, so the file must bring along the
  // font of its text.
  expect(file).toContain("@font-face");
  // Answers No to the question about losing the drawing, so the dialog stays and the test can go
  // on from it.
  const ask = vi.spyOn(VarnixApp.notifications, "openMessageBox").mockResolvedValue(MessageBoxValue.No);
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(ask, "the drawing would be lost").toHaveBeenCalledOnce());
  // The last test spies on the same method and counts its calls; this one must not be among them.
  ask.mockRestore();
  await userEvent.click(screen.getByRole("button", { name: "Go on drawing" }));
  // The line is back, so neither finishing nor Escape has lost the drawing.
  await vi.waitUntil(() => getLine(), { timeout: 10_000 });
  await MarkupApp.stop();
});

test("people choose the colour of a text while they type it, and widths change no texts", async () => {
  const screen = await render(<Bar />, { wrapper: ThemeProvider });
  await MarkupApp.start(viewport);
  await VarnixApp.tools.run(PlaceTextTool.toolId);
  await userEvent.click(viewport.vpDiv, { position: { x: 50, y: 50 } });
  await vi.waitUntil(() => document.activeElement instanceof HTMLTextAreaElement, { timeout: 10_000 });
  // The word is typed in two halves around the choice of colour. The second half reaches the text
  // only if the click on the colour doesn't end the typing.
  await userEvent.keyboard("Ra");
  await userEvent.click(screen.getByRole("radio", { name: "Green" }));
  await userEvent.keyboard("mp");
  await userEvent.click(viewport.vpDiv, { position: { x: 300, y: 150 } });
  const getStep = () => MarkupApp.markup?.undo.undoName;
  // The click beside the text ends the typing. Once the undo step has a name, the text is part of
  // the drawing and can be read.
  const writing = await vi.waitUntil(getStep);
  const text = MarkupApp.markup?.svgMarkup.querySelector("text");
  expect([text?.textContent, text?.getAttribute("fill")]).toEqual(["Ramp", "#2a9159"]);

  // Ten to the right of and five above the point where the text was placed, to hit its letters.
  await userEvent.click(viewport.vpDiv, { position: { x: 60, y: 45 } });
  await vi.waitFor(() => expect(MarkupApp.markup?.selected.elements.size).toBe(1));
  await userEvent.click(screen.getByRole("radio", { name: "Thick" }));
  // The text is selected, so a width applied to it would have put another step on top.
  expect(getStep(), "the last step").toBe(writing);
  await MarkupApp.stop();
});

test("a drawing is only lost when people say so", async () => {
  const openMessageBox = vi.spyOn(VarnixApp.notifications, "openMessageBox").mockResolvedValue(MessageBoxValue.No);
  await MarkupApp.start(viewport);
  expect(await confirmMarkupLoss(), "nothing is drawn").toBe(true);
  // Added straight to the DOM, without a tool: that is enough to count as drawn.
  MarkupApp.markup?.svgMarkup.append(document.createElementNS("http://www.w3.org/2000/svg", "line"));
  expect(await confirmMarkupLoss()).toBe(false);
  // Once for two calls: while nothing was drawn, there was no question.
  expect(openMessageBox).toHaveBeenCalledOnce();
  await MarkupApp.stop();
});
