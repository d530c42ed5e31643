/** What people press on purpose. */
const controls = "a, button, input, label, summary, [role=menuitem], [role=option], [role=treeitem], [role=row]";
/** Milliseconds and pixels between the presses of a double click. */
const longestPause = 400;
const farthest = 5;

const types = ["pointerdown", "mousedown", "pointerup", "mouseup", "click", "dblclick"] as const;

/**
 * Ignores the second press of a double click where the first one has removed what was pressed, such as an entry of a menu.
 * It would reach what was below: the view would select an element there, or a tool would take a point. Returns a function
 * that ends it.
 */
export function dropStrayClicks(document: Document): () => void {
  let last: Press | undefined;
  let isStray = false;
  const hear = (event: MouseEvent) => {
    // Keys and code click, too.
    if (!event.isTrusted || (event.type === "click" && event.detail === 0)) return;
    if (event.type === "pointerdown") {
      const press = describePress(event);
      isStray = last !== undefined && isStrayAfter(last, press);
      // A third press belongs to the same control, too.
      last = isStray && last ? { ...press, control: last.control, name: last.name } : press;
    }
    if (!isStray) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of types) document.addEventListener(type, hear, true);
  return () => {
    for (const type of types) document.removeEventListener(type, hear, true);
  };
}

interface Press {
  readonly control: Element | null;
  readonly name: string | null | undefined;
  readonly x: number;
  readonly y: number;
  readonly time: number;
}

function describePress({ target, clientX, clientY, timeStamp }: MouseEvent): Press {
  const control = (target as Element).closest(controls);
  return { control, name: control?.ariaLabel ?? control?.textContent, x: clientX, y: clientY, time: timeStamp };
}

function isStrayAfter({ control, name, x, y, time }: Press, press: Press): boolean {
  if (!control || press.time - time > longestPause || Math.hypot(press.x - x, press.y - y) > farthest) return false;
  // A control that was only drawn anew, or the next one of several that go one by one, is meant.
  const isSame = press.control !== null && press.name === name;
  return !isSame && !(control.isConnected && control.checkVisibility());
}
