/*
 * Tries the kit's compound parts in a real browser, since much of what is checked hangs on focus,
 * key presses and layout. The tests render a small tree, mostly drive it by keys, clicks or a
 * second render, and read the outcome from roles, texts or spies. Checks that try again
 * (`expect.element`, `expect.poll`, `vi.waitFor`) stand where a state may settle late; a plain
 * `expect` reads once, at that moment.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { SettingsManager } from "#ui/kit/foundation/SettingsManager.ts";
import { Carousel } from "./Carousel.tsx";
import { ElementSeparator, Orientation } from "./ElementSeparator.tsx";
import { ExpandableBlock } from "./ExpandableBlock.tsx";
import { MiddleTextTruncation } from "./MiddleTextTruncation.tsx";
import { Panels } from "./Panels.tsx";
import { SettingsContainer } from "./SettingsContainer.tsx";
import { Tabs } from "./Tabs.tsx";

// Each row holds the mode, the panel open at first and the panel open after the arrow key. With
// "auto" the panel follows the focus from Walls to Doors; with "manual" it stays at Walls until
// Enter.
test.each([
  ["auto", "Walls", "Doors"],
  ["manual", "Walls", "Walls"],
] as const)("tabs are one tab stop; with %s activation an arrow key leads from %s to %s", async (mode, first, next) => {
  const screen = await render(
    <Tabs.Wrapper focusActivationMode={mode}>
      <Tabs.TabList aria-label="Elements">
        {["Walls", "Doors", "Roofs"].map((name) => (
          <Tabs.Tab key={name} value={name} label={name} />
        ))}
      </Tabs.TabList>
      {["Walls", "Doors", "Roofs"].map((name) => (
        <Tabs.Panel key={name} value={name}>
          All {name}
        </Tabs.Panel>
      ))}
    </Tabs.Wrapper>,
  );
  // No `defaultValue` is given, so this also shows that the first tab opens by itself and that a
  // panel is named after its tab.
  await expect.element(screen.getByRole("tabpanel", { name: first })).toBeVisible();
  await userEvent.keyboard("{Tab}{ArrowRight}");
  // The focus moves in both modes; only the panel differs.
  expect(document.activeElement?.textContent).toBe("Doors");
  await expect.element(screen.getByRole("tabpanel")).toMatchTextContent(`All ${next}`);
  // With "auto" Doors is open already and this changes nothing; with "manual" it is what opens the
  // panel.
  await userEvent.keyboard("{Enter}");
  await expect.element(screen.getByRole("tabpanel")).toMatchTextContent("All Doors");
  // If every tab were a stop of its own, this would lead from Doors to Roofs, which is a tab too.
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement?.getAttribute("role")).not.toBe("tab");
});

test("when the open tab goes, the first one opens", async () => {
  const tabs = (names: readonly string[]) => (
    <Tabs.Wrapper defaultValue="Doors">
      <Tabs.TabList aria-label="Elements">
        {names.map((name) => (
          <Tabs.Tab key={name} value={name} label={name} />
        ))}
      </Tabs.TabList>
    </Tabs.Wrapper>
  );
  const screen = await render(tabs(["Walls", "Doors"]));
  await expect.element(screen.getByRole("tab", { selected: true })).toMatchTextContent("Doors");
  // The wrapper stays mounted, so it keeps its state, and `defaultValue` still says "Doors" though
  // no such tab is left.
  await screen.rerender(tabs(["Walls"]));
  await expect.element(screen.getByRole("tab", { selected: true })).toMatchTextContent("Walls");
});

test("the stripe stays below its tab when a name before it grows", async () => {
  const tabs = (first: string) => (
    <Tabs.Wrapper type="borderless" defaultValue="doors">
      <Tabs.TabList aria-label="Elements">
        <Tabs.Tab value="walls" label={first} />
        <Tabs.Tab value="doors" label="Doors" />
      </Tabs.TabList>
    </Tabs.Wrapper>
  );
  const screen = await render(tabs("Walls"));
  // The longer name pushes Doors aside, while neither the open tab nor the label of Doors changes.
  // A position worked out only when another tab opens would now be stale.
  await screen.rerender(tabs("Walls and columns"));
  const tab = screen.getByRole("tab", { name: "Doors" }).element() as HTMLElement;
  // `offsetLeft` is read afresh at each try, so both sides come from the same layout.
  await vi.waitFor(() =>
    expect(getComputedStyle(tab).getPropertyValue("--dxu-stripe-position")).toBe(`${tab.offsetLeft}px`),
  );
});

test("panels lead deeper and back, and the focus goes along", async () => {
  const screen = await render(
    <Panels.Wrapper initialActiveId="look">
      <Panels.Panel id="look">
        <Panels.Header>Look</Panels.Header>
        <Panels.Trigger for="shadows">
          <button type="button">Shadows</button>
        </Panels.Trigger>
      </Panels.Panel>
      <Panels.Panel id="shadows">
        <Panels.Header>Where the sun stands</Panels.Header>
      </Panels.Panel>
    </Panels.Wrapper>,
  );
  // The name looked up next is the header's, not the "Shadows" of the trigger, so a match means
  // the panel itself.
  await userEvent.keyboard("{Tab}{Enter}");
  const deeper = screen.getByRole("region", { name: "Where the sun stands" });
  await vi.waitFor(() => expect(document.activeElement).toBe(deeper.element()));
  // From the panel, Tab goes to the first thing in it that takes the focus. No button is written
  // there, so the way back has to come with the header.
  await userEvent.keyboard("{Tab}{Enter}");
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe("Shadows"));
});

test("a block shows its content at a press, unless its owner keeps it closed", async () => {
  const onToggle = vi.fn();
  const block = (isExpanded?: boolean) => (
    <ExpandableBlock.Wrapper isExpanded={isExpanded} onToggle={onToggle}>
      <ExpandableBlock.Trigger label="Dimensions" />
      <ExpandableBlock.Content>6.72 m</ExpandableBlock.Content>
    </ExpandableBlock.Wrapper>
  );
  // With `isExpanded` set to false the press is only reported, with the state it asks for, and the
  // content stays away.
  const screen = await render(block(false));
  await userEvent.keyboard("{Tab}{Enter}");
  expect(onToggle).toHaveBeenCalledExactlyOnceWith(true);
  await expect.element(screen.getByText("6.72 m")).not.toBeInTheDocument();
  // There is no second press. Once the owner lets go, the block opens because of the press made
  // while it was held closed.
  await screen.rerender(block());
  await expect.element(screen.getByRole("button", { expanded: true })).toBeVisible();
});

test("the focus stays on the button that leads to the last slide", async () => {
  const screen = await render(
    <Carousel aria-label="What is new">
      <Carousel.Slider>
        <Carousel.Slide index={0}>Views</Carousel.Slide>
        <Carousel.Slide index={1}>Tables</Carousel.Slide>
      </Carousel.Slider>
      <Carousel.Navigation slideCount={2} />
    </Carousel>,
  );
  const next = screen.getByRole("button", { name: "Next" });
  (next.element() as HTMLElement).focus();
  // The first Enter leads to slide 2 of 2, the second has nowhere to go. A button that turned
  // `disabled` at the end could lose the focus there.
  await userEvent.keyboard("{Enter}{Enter}");
  await expect.element(screen.getByText("2 / 2")).toBeVisible();
  expect(document.activeElement).toBe(next.element());
});

test("a settings page saves its changes before another one is shown", async () => {
  const settingsManager = new SettingsManager();
  let proceed = () => {};
  // Stands in for a page that has to save: it keeps the switch in `proceed` instead of making it
  // at once.
  settingsManager.onProcessSettingsTabActivation.addListener(({ tabSelectionFunc, requestedSettingsTabId }) => {
    proceed = () => tabSelectionFunc(requestedSettingsTabId);
  });
  // Only "look" handles requests itself, so leaving or closing it waits, while "units" lets a
  // close through directly.
  const tabs = [
    { itemPriority: 1, tabId: "look", label: "Look", page: <>Dark</>, pageWillHandleCloseRequest: true },
    { itemPriority: 2, tabId: "units", label: "Units", page: <>Metric</> },
  ];
  const screen = await render(<SettingsContainer tabs={tabs} settingsManager={settingsManager} />);
  await screen.getByRole("tab", { name: "Units" }).click();
  await expect.element(screen.getByRole("tabpanel")).toMatchTextContent("Dark");
  const onEarlyClose = vi.fn();
  settingsManager.closeSettingsContainer(onEarlyClose);
  expect(onEarlyClose, "the page has to save first").not.toHaveBeenCalled();
  proceed();
  await expect.element(screen.getByRole("tabpanel")).toMatchTextContent("Metric");
  const onClose = vi.fn();
  settingsManager.closeSettingsContainer(onClose);
  expect(onClose).toHaveBeenCalledOnce();
});

test("a separator is moved by keys, and not past the end", async () => {
  const onRatioChanged = vi.fn();
  await render(
    <ElementSeparator
      orientation={Orientation.Vertical}
      ratio={0.99}
      movableArea={400}
      onRatioChanged={onRatioChanged}
    />,
  );
  // The ratio is 4 pixels before the end (0.01 of 400), and the result stops at 1. The `ratio`
  // given stays 0.99, so if the arrow across the separator's direction counted too, it would show
  // as a second call.
  await userEvent.keyboard("{Tab}{ArrowRight}{ArrowDown}");
  expect(onRatioChanged).toHaveBeenCalledExactlyOnceWith(1);
});

test("a text that is shortened keeps as much of its end as was asked for, also nothing", async () => {
  const text = "Bridge over the river, northern pier";
  const shorten = (count: number) => (
    <MiddleTextTruncation
      key={count}
      data-testid={`${count}`}
      text={text}
      endCharsCount={count}
      style={{ width: 100 }}
    />
  );
  // Zero is the odd case: `text.slice(-0)` is the whole text, not an empty end.
  const screen = await render([0, 4].map(shorten));
  await expect.poll(() => screen.getByTestId("0").element().textContent).toMatch(/^Bri.*…$/);
  await expect.poll(() => screen.getByTestId("4").element().textContent).toMatch(/^Bri.*…pier$/);
});
