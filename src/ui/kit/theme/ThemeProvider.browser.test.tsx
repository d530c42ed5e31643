/*
 * Draws theme roots in a real browser and checks the attributes and computed styles that result.
 * The tests cover where a theme comes from when none is given, what is left on the body
 * afterwards, and a root whose elements lie in an iframe. They share one `document.body`, so each
 * takes away what it added.
 */
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { Button } from "#ui/kit/input/Button.tsx";
import { Popover } from "#ui/kit/overlay/Popover.tsx";
import { ThemeProvider } from "./ThemeProvider.tsx";

/**
 * Gives theme and contrast, with `null` for an attribute that is absent and `undefined` when there
 * is no element.
 */
const getTheme = (element: Element | null | undefined) => [
  element?.getAttribute("data-dxu-theme"),
  element?.getAttribute("data-dxu-contrast"),
];

test("a nested root has the theme around it, and the body gets back what it had", async () => {
  document.body.setAttribute("data-dxu-theme", "light");
  const screen = await render(
    <ThemeProvider theme="dark" themeOptions={{ highContrast: true, synchronizeThemeToRoot: true }}>
      <ThemeProvider data-testid="inner">x</ThemeProvider>
    </ThemeProvider>,
  );
  expect(getTheme(screen.getByTestId("inner").element())).toEqual(["dark", "high"]);
  expect(getTheme(document.body)).toEqual(["dark", "high"]);
  await screen.unmount();
  // The contrast wasn't set before, so its attribute has to be gone and not just back at
  // "default".
  expect(getTheme(document.body)).toEqual(["light", null]);
  expect(document.body.classList.contains("dxu-root")).toBe(false);
  document.body.removeAttribute("data-dxu-theme");
});

test("a root without a context follows the marked element that it stands in", async () => {
  const frame = document.createElement("div");
  frame.setAttribute("data-dxu-theme", "dark");
  document.body.append(frame);
  // The container lies inside the marked `frame` with no provider around it, so the theme can come
  // from the DOM alone.
  const screen = await render(<ThemeProvider data-testid="root">x</ThemeProvider>, {
    container: frame.appendChild(document.createElement("div")),
  });
  const root = screen.getByTestId("root");
  await expect.element(root).toHaveAttribute("data-dxu-theme", "dark");
  // Changed while the root is mounted: the new value has to arrive without another render from
  // here.
  frame.setAttribute("data-dxu-theme", "light");
  await expect.element(root).toHaveAttribute("data-dxu-theme", "light");
  await screen.unmount();
  frame.remove();
});

test("in a window of its own a root has its styles, and opens its popups there", async () => {
  // An iframe without an address has a document of the same origin, with none of the page's
  // styles.
  const frame = document.body.appendChild(document.createElement("iframe"));
  const other = frame.contentDocument;
  if (!other) throw new Error("The frame has no document");
  const container = other.body.appendChild(other.createElement("div"));
  const portals = other.body.appendChild(other.createElement("div"));
  const screen = await render(
    <ThemeProvider theme="dark" includeCss portalContainer={portals}>
      <Popover content="12 changes">
        <Button>Open</Button>
      </Popover>
    </ThemeProvider>,
    { container, baseElement: other.body },
  );
  const button = other.querySelector("button");
  button?.click();
  await vi.waitFor(() => expect(portals.textContent).toContain("12 changes"));
  // Computed in the frame's own window. Class names alone would be there even if no styles had
  // arrived.
  const look = button && other.defaultView?.getComputedStyle(button);
  expect(look?.borderRadius).toBe("4px");
  expect(look?.color).toBe("rgb(227, 237, 246)");
  await screen.unmount();
  frame.remove();
});
