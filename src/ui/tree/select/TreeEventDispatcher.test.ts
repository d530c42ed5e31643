/*
 * Runs clicks, drags, keys and checkbox changes through a dispatcher against a real tree model and
 * checks which nodes end up selected or checked. The events go to a real event handler that writes
 * them back into the model, so the tests read results from the model and not from the events. Just
 * one page of nodes is loaded at the start, which lets the range tests meet gaps that have to be
 * loaded first.
 */
import { firstValueFrom, toArray } from "rxjs";
import { expect, test, vi } from "vitest";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
import { SimpleTreeDataProvider } from "#ui/tree/load/SimpleTreeDataProvider.ts";
import { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import { CheckBoxState, type TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import { computeVisibleNodes } from "#ui/tree/model/visibleNodes.ts";
import { TreeEventHandler } from "#ui/tree/TreeEventHandler.ts";
import { TreeEventDispatcher } from "./TreeEventDispatcher.ts";
import type { TreeEvents } from "./TreeEvents.ts";
import { SelectionMode } from "./TreeSelection.ts";

/** Ten nodes, "0" to "9", of which the first four are loaded; "2" can't be selected. */
async function createTree(selectionMode: SelectionMode, moreEvents: TreeEvents = {}) {
  const items = Array.from(
    { length: 10 },
    (_, i): TreeNodeItem => ({ id: `${i}`, label: PropertyRecord.fromString(`${i}`), isSelectionDisabled: i === 2 }),
  );
  const modelSource = new TreeModelSource();
  const nodeLoader = new PagedTreeNodeLoader(new SimpleTreeDataProvider(new Map([[undefined, items]])), modelSource, 4);
  // Loads the first page of four, "0" to "3". The other six stay placeholders until a test or a
  // range loads them.
  await firstValueFrom(nodeLoader.loadNode(modelSource.getModel().getRootNode(), 0));
  const handler = new TreeEventHandler({ modelSource, nodeLoader });
  // The extra callbacks are put on the handler itself, so that what it inherits from its class
  // stays in reach.
  const events = Object.assign(handler, moreEvents);
  // Computed anew at each call, since the dispatcher has to see the model as it is after the
  // previous event.
  const getVisible = () => computeVisibleNodes(modelSource.getModel());
  const dispatcher = new TreeEventDispatcher(events, nodeLoader, selectionMode, getVisible);
  // Modifiers are looked for by name within `keys`, so a whole step such as "Ctrl+Shift+1" can be
  // passed. `detail` is the number of clicks in a row.
  const click = (id: string, keys = "", detail = 1) =>
    dispatcher.onNodeClicked(id, {
      detail,
      shiftKey: keys.includes("Shift"),
      ctrlKey: keys.includes("Ctrl"),
      metaKey: keys.includes("Meta"),
    });
  const list = (test: (node: { isSelected: boolean; checkbox: { state: CheckBoxState } }) => boolean) =>
    Array.from(modelSource.getModel().iterateTreeModelNodes())
      .filter(test)
      .map(({ id }) => id)
      .join("");
  return {
    modelSource,
    nodeLoader,
    dispatcher,
    click,
    getSelected: () => list(({ isSelected }) => isSelected),
    getChecked: () => list(({ checkbox }) => checkbox.state === CheckBoxState.On),
    load: (index: number) => firstValueFrom(nodeLoader.loadNode(modelSource.getModel().getRootNode(), index)),
  };
}

const { None, Single, SingleAllowDeselect, Multiple, Extended } = SelectionMode;

// Clicks are parted by spaces and run in order on a fresh tree. In "0 Ctrl+3 Ctrl+Shift+1", the
// second click adds "3" and makes it the start of the range, and the third adds 3 to 1 without
// "2", which gives "013".
test.each<[name: string, mode: SelectionMode, clicks: string, selected: string]>([
  ["nothing", None, "1", ""],
  ["one", Single, "1 3 3", "3"],
  ["one, or none", SingleAllowDeselect, "1 3 3", ""],
  ["each by itself", Multiple, "1 3 0 1", "03"],
  ["one, though several were", Extended, "1 Ctrl+3 1", "1"],
  ["with Ctrl or the command key also others", Extended, "1 Ctrl+3 Meta+0 Ctrl+1", "03"],
  ["with Shift all from the last one, either way", Extended, "3 Shift+1 Shift+0", "013"],
  ["with both keys a further range", Extended, "0 Ctrl+3 Ctrl+Shift+1", "013"],
  ["what can't be selected is left out", Extended, "2", ""],
])("clicks select %s", async (_, mode, clicks, selected) => {
  const { click, getSelected } = await createTree(mode);
  // The last character is the id, which works because the ids have one digit.
  for (const step of clicks.split(" ")) click(step.at(-1) ?? "", step);
  expect(getSelected()).toBe(selected);
});

test("a range goes on over nodes that aren't loaded, and a checkbox follows it", async () => {
  const { dispatcher, click, getSelected, getChecked, load } = await createTree(Extended);
  // Loads "8" and "9", so that "4" to "7" are a gap in the middle of the range.
  await load(8);
  click("9");
  click("1", "Shift");
  expect(getSelected()).toBe("1389");
  // Clicked while the gap is still loading: "4" to "7" must get the state too when they arrive,
  // though they weren't selected yet at the click.
  dispatcher.onNodeCheckboxClicked("3", CheckBoxState.On);
  await vi.waitFor(() => expect(getSelected()).toBe("13456789"));
  expect(getChecked()).toBe("13456789");
  dispatcher.onNodeCheckboxClicked("2", CheckBoxState.On);
  // "3" is selected, so this turns off the checkboxes of the whole selection. "2" isn't part of it
  // and keeps its state.
  dispatcher.onNodeCheckboxClicked("3", CheckBoxState.Off);
  expect(getChecked(), "a node that isn't selected is changed alone").toBe("2");
});

test("another click ends the loading of a range", async () => {
  const { click, getSelected, load, nodeLoader } = await createTree(Extended);
  await load(8);
  click("0");
  click("9", "Shift");
  click("1");
  // Loads the page that the range was waiting for. If the range still went on, "4" to "7" would
  // now be added to the selection.
  await load(4);
  await nodeLoader.dataProvider.getNodes();
  expect(getSelected()).toBe("1");
});

test("changes of a range come batch by batch, what is deselected with the first", async () => {
  const { dispatcher, load } = await createTree(Extended);
  await load(8);
  // The range runs backwards, yet its nodes come in the order of the tree. `toArray` waits for the
  // end of the stream, so this also checks that it completes.
  const changes = await firstValueFrom(
    dispatcher.collectSelectionChanges({ from: "8", to: "1" }, ["0"]).pipe(toArray()),
  );
  const getIds = (items: readonly TreeNodeItem[]) => items.map(({ id }) => id).join("");
  expect(changes.map((change) => [getIds(change.selectedNodeItems), getIds(change.deselectedNodeItems)])).toEqual([
    ["138", "0"],
    ["4567", ""],
  ]);
  // With the same node at both ends, the walk has to stop at once instead of looking for a second
  // end.
  expect(Array.from(dispatcher.iterateNodesBetween("3", "3"))).toHaveLength(1);
});

test("a double click on a selected node leaves the selection as it is", async () => {
  const events: string[] = [];
  const { click, getSelected } = await createTree(SingleAllowDeselect, {
    onNodeDoubleClick: ({ nodeId }) => events.push(`double ${nodeId}`),
    onDelayedNodeClick: ({ nodeId }) => events.push(`delayed ${nodeId}`),
  });
  click("1");
  // Handled as a plain click, this would deselect "1", since the mode allows that.
  click("1", "", 2);
  expect([getSelected(), events]).toEqual(["1", ["double 1", "delayed 1"]]);
  // "3" wasn't selected, so the double click selects it as well, and no delayed click is raised.
  click("3", "", 2);
  expect([getSelected(), events.slice(2)]).toEqual(["3", ["double 3"]]);
});

test("a drag selects from where it began, and gives back what it leaves", async () => {
  const { dispatcher, click, getSelected } = await createTree(Extended);
  // A bare event target is enough, since the drag uses the window just to hear of the release.
  const view = new EventTarget() as Window;
  click("0");
  dispatcher.onNodeMouseDown("1", view);
  dispatcher.onNodeMouseMove("1");
  expect(getSelected(), "before it reaches another node").toBe("0");
  dispatcher.onNodeMouseMove("3");
  expect(getSelected()).toBe("13");
  // Crossing the start turns the range round: "0" comes in, "3" is given back, and "1" stays as
  // the start.
  dispatcher.onNodeMouseMove("0");
  expect(getSelected()).toBe("01");
  view.dispatchEvent(new Event("mouseup"));
  dispatcher.onNodeMouseMove("3");
  expect(getSelected()).toBe("01");
});

test("a held key selects only the node that it reaches", async () => {
  const selections: string[] = [];
  const { dispatcher, modelSource, getSelected, click } = await createTree(Extended);
  click("0");
  // Notes the selection after each change of the model, so that a selection made for a passed node
  // would show up.
  modelSource.onModelChanged.addListener(() => selections.push(getSelected()));
  let index = 0;
  const focus = {
    pageSize: 3,
    get index() {
      return index;
    },
    moveTo: (next: number) => {
      index = next;
    },
  };
  const press = (key: string, more: object = {}) => {
    const keys = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false, repeat: false, ...more };
    const event = { key, preventDefault: () => {}, ...keys };
    dispatcher.onTreeKeyDown(event, focus);
    return event;
  };
  press("ArrowDown");
  press("ArrowDown", { repeat: true });
  // The last press reaches "3" and its release selects it. "2", which the key merely passed,
  // leaves no entry.
  dispatcher.onTreeKeyUp(press("ArrowDown", { repeat: true }), focus);
  expect([index, selections]).toEqual([3, ["1", "3"]]);
  press("Home", { ctrlKey: true });
  expect([index, getSelected()]).toEqual([0, "3"]);
  // The range begins at "3", the last node selected: moving with Ctrl changed the focus but not
  // the start.
  press(" ", { shiftKey: true });
  expect(getSelected()).toBe("013");
});
