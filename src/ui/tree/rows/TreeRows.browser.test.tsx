/*
 * Runs TreeRows in a real browser, together with handleTreeKey and TreeRowContent, on a made-up
 * tree of houses and rooms. The component under test holds which houses are open and which row is
 * selected, and derives a new row source whenever either changes. Keys and clicks go through the
 * same toggle and select functions, so both end in that state. The tests then look at the page
 * itself: where the focus is, which rows exist, what lies at a given point and what axe reports.
 */
import axe from "axe-core";
import { useMemo, useState } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { handleTreeKey } from "./handleTreeKey.ts";
import { TreeRowContent } from "./TreeRowContent.tsx";
import { type TreeRowSource, TreeRows } from "./TreeRows.tsx";

/** This many houses with three rooms each. Every tenth house is twice as high. */
function Houses({ count }: { readonly count: number }) {
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set());
  const [selected, setSelected] = useState<string>();
  // TreeRows computes the places of its rows anew for each new source object, so this one must
  // stay the same until the tree or the selection changes.
  const rows = useMemo((): TreeRowSource => {
    const keys: string[] = [];
    for (let house = 0; house < count; house++) {
      keys.push(`House ${house}`);
      if (open.has(`House ${house}`)) for (const room of ["a", "b", "c"]) keys.push(`Room ${house}${room}`);
    }
    const isHouse = (index: number) => keys[index].startsWith("House");
    return {
      count: keys.length,
      getKey: (index) => keys[index],
      getIndexOfKey: (key) => keys.indexOf(key),
      getDepth: (index) => (isHouse(index) ? 0 : 1),
      getExpanded: (index) => (isHouse(index) ? open.has(keys[index]) : undefined),
      // Room keys end in a letter, so only houses such as 0, 10 and 20 get 52 pixels.
      height: (index) => (keys[index].endsWith("0") ? 52 : 26),
      isSelected: (index) => keys[index] === selected,
    };
  }, [count, open, selected]);
  const toggle = (index: number, isExpanded: boolean) => {
    const key = rows.getKey(index);
    setOpen((last) => new Set(isExpanded ? [...last, key] : [...last].filter((other) => other !== key)));
  };
  const select = (index: number) => setSelected(rows.getKey(index));
  return (
    <TreeRows
      aria-label="Houses"
      rows={rows}
      onRowClick={select}
      onKeyDown={(event, focus) => handleTreeKey(event, focus, rows, { onToggle: toggle, onPress: select })}
      renderRow={(index) => (
        <TreeRowContent isExpanded={rows.getExpanded(index)} onToggle={(isExpanded) => toggle(index, isExpanded)}>
          {rows.getKey(index)}
        </TreeRowContent>
      )}
    />
  );
}

const show = (count: number) =>
  render(
    <ThemeProvider style={{ display: "flex", height: 400, width: 300 }}>
      <Houses count={count} />
    </ThemeProvider>,
  );

test("the keyboard goes through a tree of any size, and stays where it is when rows come in between", async () => {
  const screen = await show(100_000);
  const getFocused = () => document.activeElement?.textContent;
  const press = async (keys: string, reached: string) => {
    await userEvent.keyboard(keys);
    await vi.waitFor(() => expect(getFocused()).toBe(reached));
    await expect.element(screen.getByRole("treeitem", { name: reached, exact: true })).toBeInViewport();
  };
  await press("{Tab}", "House 0");
  await press("{ArrowDown}{ArrowDown}{ArrowRight}{ArrowRight}{ArrowDown}", "Room 2b");
  await press("{ArrowRight}", "Room 2b");
  await press("{ArrowLeft}", "House 2");
  // A click from script leaves the focus alone. Three rooms come in above, so House 2 moves from
  // index 2 to 5 and has to be found by its key; by index, the next key would lead to Room 0a.
  screen.container.querySelector("button")?.click();
  await press("{ArrowUp}", "House 1");
  // This real click closes House 0 and also brings the keyboard to its row, so the next row down
  // is House 1 again.
  await page.elementLocator(screen.container.querySelectorAll("button")[0]).click();
  await press("{ArrowDown}", "House 1");
  await press("{End}", "House 99999");
  // Rows are 28.6 pixels high on average, so 13 fit into 400 and a page is one less, 12: 99999 -
  // 24 + 1 = 99976.
  await press("{PageUp}{PageUp}{ArrowDown}", "House 99976");
  await press("{Enter}", "House 99976");
  await expect.element(screen.getByRole("treeitem", { selected: true })).toMatchTextContent("House 99976");
  expect(screen.getByRole("treeitem").elements().length).toBeLessThan(50);
  await press("{Home}", "House 0");
  // The selected row is far out of view and no longer has the focus, so it isn't drawn.
  expect(screen.getByRole("treeitem", { selected: true }).elements()).toHaveLength(0);
});

test("scrolling leaves no blank area", async () => {
  const screen = await show(5000);
  const tree = screen.getByRole("tree").element();
  // Each step goes well past the view and the 8 extra rows around it, so none of the rows needed
  // are there beforehand.
  for (let top = 0; top < 30_000; top += 1900) {
    tree.scrollTop = top;
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    const { left, top: y } = tree.getBoundingClientRect();
    for (const height of [1, 200, 398])
      expect(document.elementFromPoint(left + 100, y + height)?.closest("[role=treeitem]")).not.toBeNull();
  }
});

test("screen readers find their way", async () => {
  await page.viewport(600, 500);
  const screen = await show(30);
  await page.elementLocator(screen.container.querySelectorAll("button")[0]).click();
  await screen.getByText("Room 0b").click();
  const { violations } = await axe.run(screen.container);
  // Lists the rule and the element of each violation, so that a failure shows what to look at.
  expect(violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))).toEqual([]);
});
