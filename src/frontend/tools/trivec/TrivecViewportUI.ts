/*
 * Shows the values of the drawing aid as text fields with lock markers over the viewport, and
 * turns what is typed there into points. `decorate` places the fields beside the compass and, when
 * they newly appear, fills them, takes the keyboard and adds text typed before that. Key events go
 * through `onKeyboardEvent`, which sorts them into control keys, letter shortcuts, editing keys
 * and text. Text changes on keydown and is read on keyup to move the point; Enter or Tab accepts
 * it. The keyin status says who owns a field's text: while it is Dynamic, the cursor's value
 * overwrites it, otherwise it stays.
 */
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { evaluateExpression, parseExpression } from "./parseExpression.ts";
import { Trivec } from "./Trivec.ts";
import { TrivecShortcuts } from "./TrivecShortcuts.ts";
import { CompassMode, ItemField, KeyinStatus, RotationMode } from "./TrivecState.ts";

/**
 * The same sign is the text of the lock marker and the `aria-label` of the input.
 */
const lockLabels = {
  [ItemField.DIST_Item]: "↦",
  [ItemField.ANGLE_Item]: "∡",
  [ItemField.X_Item]: "X",
  [ItemField.Y_Item]: "Y",
  [ItemField.Z_Item]: "Z",
};
/** From top to bottom. */
const fieldOrder = [ItemField.ANGLE_Item, ItemField.DIST_Item, ItemField.X_Item, ItemField.Y_Item, ItemField.Z_Item];

/** What letters do that are typed into a field. */
const letterShortcuts = new Map<string, () => unknown>([
  ["x", TrivecShortcuts.lockX],
  ["y", TrivecShortcuts.lockY],
  ["z", TrivecShortcuts.lockZ],
  ["d", TrivecShortcuts.lockDistance],
  ["a", TrivecShortcuts.lockAngle],
  ["l", TrivecShortcuts.lockSmart],
  ["i", TrivecShortcuts.lockIndex],
  ["m", TrivecShortcuts.changeCompassMode],
  ["t", () => TrivecShortcuts.setStandardRotation(RotationMode.Top)],
  ["f", () => TrivecShortcuts.setStandardRotation(RotationMode.Front)],
  ["s", () => TrivecShortcuts.setStandardRotation(RotationMode.Side)],
  ["v", () => TrivecShortcuts.setStandardRotation(RotationMode.View)],
  ["c", () => TrivecShortcuts.setStandardRotation(RotationMode.ACS)],
  ["q", () => TrivecShortcuts.rotate90(2)],
  ["w", TrivecShortcuts.alignView],
  ["r", () => ToolServices.tools.run("Trivec.RotateAxes")],
]);

/**
 * The colours that tell a locked marker from an unlocked one. Border width and style come from
 * `controlProps.field` for both, so a lock doesn't change the size.
 */
interface ControlLook {
  backgroundColor: string;
  border: { color: string };
  color: string;
}

/**
 * Made together once and then reused, even after the overlay has left the page.
 */
interface Controls {
  /**
   * Fills the viewport and is what the decorate context gets.
   */
  readonly overlay: HTMLElement;
  /**
   * Holds the rows of fields. `placeControls` measures and moves this one, not the overlay.
   */
  readonly div: HTMLElement;
  readonly itemFields: Readonly<Record<ItemField, HTMLInputElement>>;
  readonly itemLocks: Readonly<Record<ItemField, HTMLButtonElement>>;
}

/** The aid with fields for its values beside the compass. */
export class TrivecViewportUI extends Trivec {
  /** How the fields look. Apps may change these before the first use. */
  static readonly controlProps = {
    /** Whether keys that are easy to reach type signs that aren't: ";" for "°", ".." for ":". */
    simplifiedInput: true,
    horizontalArrangement: false,
    /** CSS lengths. */
    spacing: { margin: "0.4em", gap: "2px" },
    field: { size: 11, border: { width: "1px", style: "solid" } },
    button: {
      locked: { backgroundColor: "#1f6fd6", border: { color: "#1f6fd6" }, color: "#fff" } as ControlLook,
      unlocked: { backgroundColor: "#3b424b", border: { color: "#59626d" }, color: "#cfd6de" } as ControlLook,
    },
    input: {
      color: "#e9edf1",
      focused: { backgroundColor: "#fff", border: { color: "#1f6fd6" }, innerStroke: "#1f6fd6", color: "#111" },
      unfocused: { backgroundColor: "rgba(36, 41, 48, 0.88)", border: { color: "#59626d" } },
    },
  };

  /**
   * Stays undefined until something goes through `controls`. Code that must not build the fields
   * as a side effect reads this one instead.
   */
  private _controls: Controls | undefined;
  /**
   * While set, these inputs win over those beside the compass, which then aren't added to the
   * viewport. A field that the map lacks falls back to its own input.
   */
  private attached: ReadonlyMap<ItemField, HTMLInputElement> | undefined;
  /** What was typed before a field had the keyboard, and isn't in it yet. */
  private earlyInput = "";
  /** How much of such text the field begins with. */
  private earlyLength = 0;

  // The fields

  private get controls(): Controls {
    this._controls ??= this.createControls();
    return this._controls;
  }

  /**
   * Gives each field a wrapper with its lock and input. `updateControlVisibility` hides the
   * input's parent, so both disappear together.
   */
  private createControls(): Controls {
    const overlay = document.createElement("div");
    // Without `pointerEvents: "none"` this layer would catch the mouse meant for the viewport
    // below it.
    Object.assign(overlay.style, { position: "absolute", inset: "0", pointerEvents: "none" });
    const div = this.createControlDiv();
    overlay.append(div);
    const create = (field: ItemField) => {
      const wrapper = document.createElement("div");
      Object.assign(wrapper.style, { display: "flex" });
      const [lock, input] = [this.createItemFieldLock(field), this.createItemField(field)];
      wrapper.append(lock, input);
      div.append(wrapper);
      return [field, lock, input] as const;
    };
    const rows = fieldOrder.map(create);
    const itemFields = Object.fromEntries(rows.map(([field, , input]) => [field, input]));
    const itemLocks = Object.fromEntries(rows.map(([field, lock]) => [field, lock]));
    // `Object.fromEntries` forgets which keys exist, hence the cast. It holds as long as
    // `fieldOrder` lists each field that is looked up.
    return { overlay, div, itemFields, itemLocks } as unknown as Controls;
  }

  /** Returns what people type the value into now. */
  private getInput(field: ItemField): HTMLInputElement {
    // Builds the fields if there are none yet, so the caller gets an input in any case.
    return this.findInput(field) ?? this.controls.itemFields[field];
  }

  /**
   * Looks without building anything: undefined means that the field has no input yet.
   */
  private findInput(field: ItemField): HTMLInputElement | undefined {
    return this.attached?.get(field) ?? this._controls?.itemFields[field];
  }

  /**
   * Uses fields elsewhere on the page in place of those beside the compass. Each has an element of its own around it,
   * which is hidden while the field has no meaning. Returns a function that ends that.
   */
  attachInputs(inputs: ReadonlyMap<ItemField, HTMLInputElement>): () => void {
    // One signal takes the listeners off all the inputs at once.
    const ending = new AbortController();
    this.attached = inputs;
    // The next `decorate` after the attachment ends finds the overlay off the page, treats it as
    // new and fills the fields again.
    this._controls?.overlay.remove();
    for (const [field, input] of inputs) {
      this.hearInput(input, field, ending.signal);
      input.value = this.getFieldText(field);
    }
    this.updateControlVisibility(this.compassMode === CompassMode.Polar);
    return () => {
      ending.abort();
      // Other inputs may have been attached in the meantime; ending the earlier attachment must
      // leave those in place.
      if (this.attached === inputs) this.attached = undefined;
    };
  }

  createControlDiv(): HTMLElement {
    const { horizontalArrangement, spacing } = TrivecViewportUI.controlProps;
    const div = document.createElement("div");
    div.className = "trivec-controls";
    Object.assign(div.style, { position: "absolute", display: "flex", pointerEvents: "none" });
    Object.assign(
      div.style,
      horizontalArrangement
        ? { flexDirection: "row", columnGap: spacing.margin }
        : { flexDirection: "column", rowGap: spacing.gap },
    );
    return div;
  }

  createItemField(field: ItemField): HTMLInputElement {
    const { field: look } = TrivecViewportUI.controlProps;
    const input = document.createElement("input");
    input.type = "text";
    input.autocomplete = "off";
    input.spellcheck = false;
    input.size = look.size;
    input.setAttribute("aria-label", lockLabels[field]);
    Object.assign(input.style, { borderWidth: look.border.width, borderStyle: look.border.style });
    // The browser's outline is off because `styleField` shows the focus with colours and an inner
    // stroke.
    Object.assign(input.style, { fontFamily: "inherit", fontSize: "12px", padding: "1px 4px", outline: "none" });
    this.styleField(input, false);
    input.value = this.getFieldText(field);
    this.hearInput(input, field);
    return input;
  }

  /**
   * Listens to both key directions, since the text changes on keydown and is read on keyup. Nobody
   * awaits the promise of an event listener, so failures are reported here. Without a signal the
   * listeners last as long as the input.
   */
  private hearInput(input: HTMLInputElement, field: ItemField, signal?: AbortSignal): void {
    const onKey = (event: KeyboardEvent, isDown: boolean) => {
      this.onKeyboardEvent(event, isDown, field).catch(UnexpectedErrors.handle);
    };
    input.addEventListener("keydown", (event) => onKey(event, true), { signal });
    input.addEventListener("keyup", (event) => onKey(event, false), { signal });
    input.addEventListener("focus", (event) => this.onFocusChange(event, field, true), { signal });
    input.addEventListener("blur", (event) => this.onFocusChange(event, field, false), { signal });
  }

  createItemFieldLock(field: ItemField): HTMLButtonElement {
    const marker = document.createElement("button");
    marker.type = "button";
    marker.contentEditable = "false";
    // The marker only displays the lock. Disabled, it can't take the keyboard from the fields.
    marker.disabled = true;
    marker.textContent = lockLabels[field];
    Object.assign(marker.style, { fontFamily: "inherit", fontSize: "12px", width: "1.7em", padding: "0" });
    this.updateItemFieldLock(marker, field);
    return marker;
  }

  updateItemFieldLock(marker: HTMLButtonElement, field: ItemField): void {
    const { button, field: look } = TrivecViewportUI.controlProps;
    const { backgroundColor, border, color } = this.getFieldLock(field) ? button.locked : button.unlocked;
    Object.assign(marker.style, { backgroundColor, color });
    marker.style.border = `${look.border.width} ${look.border.style} ${border.color}`;
  }

  /**
   * Shows either angle and distance or X and Y. Without `is3d` the Z field stays as it is, for
   * callers that have no viewport at hand.
   */
  updateControlVisibility(isPolar: boolean, is3d?: boolean): void {
    const show = (field: ItemField, isShown: boolean) => {
      const wrapper = this.getInput(field).parentElement;
      if (wrapper) wrapper.style.display = isShown ? "flex" : "none";
    };
    for (const field of [ItemField.ANGLE_Item, ItemField.DIST_Item]) show(field, isPolar);
    for (const field of [ItemField.X_Item, ItemField.Y_Item]) show(field, !isPolar);
    if (is3d !== undefined) show(ItemField.Z_Item, is3d);
  }

  /** Returns where the fields are in a viewport; `undefined` while they are in none or in another one. */
  currentControlRect(viewport: ScreenViewport): ViewRect | undefined {
    const { _controls } = this;
    if (!_controls || !viewport.vpDiv.contains(_controls.overlay)) return undefined;
    // Both rectangles are relative to the browser window, so the difference is relative to the
    // viewport: a left edge at 340 in a viewport that begins at 300 gives 40.
    const [rect, view] = [_controls.div.getBoundingClientRect(), viewport.vpDiv.getBoundingClientRect()];
    return new ViewRect(rect.left - view.left, rect.top - view.top, rect.right - view.left, rect.bottom - view.top);
  }

  override decorate(context: DecorateContext): void {
    super.decorate(context);
    const { viewport } = context;
    // Other viewports are decorated too, but the fields belong to the one with the compass.
    if (!this.isActive || viewport !== this.currentView) return;
    // Attached fields need no place beside the compass, but text typed early still has to reach
    // them.
    if (this.attached) {
      this.takeEarlyInput();
      return;
    }
    const { overlay } = this.controls;
    // Has to be read before the overlay is added, since it is connected afterwards.
    const isNew = !overlay.isConnected;
    context.addHtmlDecoration(overlay);
    // Comes before `placeControls`, which measures the div: its size depends on the rows that are
    // shown.
    this.updateControlVisibility(this.compassMode === CompassMode.Polar, viewport.view.is3d());
    this.placeControls(viewport);
    if (!isNew) return;
    for (const field of fieldOrder) this.onFieldValueChange(field);
    // The focus comes before the early text, because `takeEarlyInput` writes to the focused field
    // and drops the text if there is none.
    this.grabInputFocus();
    this.takeEarlyInput();
  }

  private takeEarlyInput(): void {
    const [text, field] = [this.earlyInput, this.getFocusItem()];
    this.earlyInput = "";
    if (text === "" || field === undefined) return;
    const input = this.getInput(field);
    // The field still shows the cursor's value, which the typed text replaces. The status changes
    // first, so that the cursor no longer overwrites the field.
    if (this.isDynamicKeyinStatus(field)) {
      this.setPartialKeyinStatus(field, false);
      input.value = "";
      this.earlyLength = 0;
    }
    // The tools get keys later than a field: some of those that came before may follow what was typed into it.
    const { value } = input;
    // Early text goes behind earlier early text and before what the field got itself. With "5"
    // taken early and "7" typed into the field, it holds "57" and `earlyLength` is 1; a late "2"
    // then makes "527".
    input.value = value.slice(0, this.earlyLength) + text + value.slice(this.earlyLength);
    this.earlyLength += text.length;
    // Setting `value` from code raises no key event, so the new text is evaluated here.
    this.processPartialInput(field).catch(UnexpectedErrors.handle);
  }

  /** Puts the fields beside the compass, on the side where the cursor isn't. */
  private placeControls(viewport: ScreenViewport): void {
    const { div } = this.controls;
    const { width, height } = viewport.viewRect;
    const [origin, point] = [viewport.worldToView(this.origin), viewport.worldToView(this.point)];
    const distance = 1.4 * viewport.pixelsFromInches(this._compassSizeInches);
    // Two candidates for the left edge of the div, one for each side of the compass.
    const [left, right] = [origin.x - distance - div.offsetWidth, origin.x + distance];
    // Takes the side away from the cursor unless the fields would leave the view there. In a view
    // 1000 wide, with the origin at 500, a distance of 80 and a div 120 wide, the candidates are
    // 300 and 580. A cursor at 600 gives 300, one at 450 gives 580, as 700 still fits.
    const isLeftBetter = point.x > origin.x ? left >= 0 : right + div.offsetWidth > width;
    // If the div is larger than the view, `size` is negative and the result is 0, so the left or
    // top edge stays visible.
    const clamp = (value: number, size: number) => Math.max(0, Math.min(value, size));
    div.style.left = `${Math.round(clamp(isLeftBetter ? left : right, width - div.offsetWidth))}px`;
    div.style.top = `${Math.round(clamp(origin.y - div.offsetHeight / 2, height - div.offsetHeight))}px`;
  }

  // What the fields show

  private getFieldText(field: ItemField): string {
    const value = this.getValueByIndex(field);
    if (field === ItemField.ANGLE_Item) return this.stringFromAngle(value);
    const spec = AppServices.quantityFormatter.findFormatterSpecByQuantityType(QuantityType.Length);
    // Without a formatter spec for lengths, the plain number is shown.
    return spec ? AppServices.quantityFormatter.formatQuantity(value, spec) : `${value}`;
  }

  /**
   * Tells whether the field follows the cursor. If not, its text must not be overwritten.
   */
  isDynamicKeyinStatus(field: ItemField): boolean {
    return this.getKeyinStatus(field) === KeyinStatus.Dynamic;
  }

  /**
   * The lock marker is brought up to date even while typed text keeps the value from being
   * written.
   */
  override onFieldValueChange(field: ItemField): void {
    const { _controls } = this;
    if (_controls) this.updateItemFieldLock(_controls.itemLocks[field], field);
    const input = this.findInput(field);
    if (!input || !this.isDynamicKeyinStatus(field)) return;
    const text = this.getFieldText(field);
    // Leaves early so that unchanged text isn't selected again, which would disturb the caret on
    // each cursor motion.
    if (input.value === text) return;
    input.value = text;
    // So that the next digit replaces it.
    if (input.ownerDocument.activeElement === input) input.select();
  }

  /**
   * Italic marks a field that no longer follows the cursor.
   */
  override onFieldKeyinStatusChange(field: ItemField): void {
    const input = this.findInput(field);
    if (input) input.style.fontStyle = this.isDynamicKeyinStatus(field) ? "normal" : "italic";
  }

  override onCompassModeChange(): void {
    // With no inputs at all there is nothing to switch, and `updateControlVisibility` would build
    // them through `getInput`.
    if (!this._controls && !this.attached) return;
    // Read before the rows change, since hiding the focused input can take the focus from it.
    const hadFocus = this.hasInputFocus;
    this.updateControlVisibility(this.compassMode === CompassMode.Polar);
    if (hadFocus) this.setFocusItem(this.shownFields[0]);
  }

  // The keyboard

  override get hasInputFocus(): boolean {
    return this.getFocusItem() !== undefined;
  }

  /**
   * Asks the document instead of keeping a flag, so the answer can't drift from what the browser
   * does. Each input's own document is asked, because attached inputs may be in another one.
   */
  override getFocusItem(): ItemField | undefined {
    return fieldOrder.find((field) => {
      const input = this.findInput(field);
      return input !== undefined && input.ownerDocument.activeElement === input;
    });
  }

  override setFocusItem(field: ItemField): void {
    // Remembered even if the input isn't on the page yet; `grabInputFocus` uses it once the fields
    // appear.
    this.newFocus = field;
    const input = this.findInput(field);
    if (!input?.isConnected || input.ownerDocument.activeElement === input) return;
    input.focus({ preventScroll: true });
    input.select();
  }

  override grabInputFocus(): void {
    if (!this.isActive || this.hasInputFocus || !ToolServices.toolAdmin.isFocusHome) return;
    // The remembered field may be hidden by now, such as X after a change to the polar compass;
    // then the first shown field takes over. Z is accepted in both modes.
    const isShown = this.newFocus === ItemField.Z_Item || this.shownFields.includes(this.newFocus);
    this.setFocusItem(isShown ? this.newFocus : this.shownFields[0]);
  }

  onFocusChange(_event: FocusEvent, field: ItemField, focusIn: boolean): void {
    // Attached inputs keep the colours that their page gives them.
    if (!this.attached) this.styleField(this.getInput(field), focusIn);
    this.onFieldKeyinStatusChange(field);
    // A viewport that closes takes the keyboard away too.
    if (!focusIn && ToolServices.isRunning) TrivecShortcuts.itemFieldCompletedInput(field);
  }

  private styleField({ style }: HTMLInputElement, isFocused: boolean): void {
    const { color, focused, unfocused } = TrivecViewportUI.controlProps.input;
    style.backgroundColor = isFocused ? focused.backgroundColor : unfocused.backgroundColor;
    style.borderColor = isFocused ? focused.border.color : unfocused.border.color;
    style.boxShadow = isFocused ? `inset 0 0 0 1px ${focused.innerStroke}` : "none";
    style.color = isFocused ? focused.color : color;
  }

  /** Letters and numbers begin to use the aid while a tool takes exact points. */
  override processShortcutKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
    if (ctrlKey || metaKey || altKey || !this.isEnabled || !ToolServices.ferrix.isSnapEnabled) return false;
    // Digits, ".", "," and "-" begin a value; any other key can only be a letter shortcut.
    if (!/^[\d.,-]$/.test(key)) return this.runLetterShortcut(key);
    // Distances are from the last point.
    if (!this.flags.haveValidOrigin) return false;
    // Appended, because several keys may come before a field has the keyboard: "1" and "2" reach
    // it together as "12".
    this.earlyInput += key;
    this.requestInputFocus();
    // The fields that aren't there yet take it with the next frame.
    if (this.hasInputFocus) this.takeEarlyInput();
    return true;
  }

  private runLetterShortcut(key: string): boolean {
    const run = letterShortcuts.get(key.toLowerCase());
    if (!run) return false;
    // `Promise.try` turns a synchronous throw into a rejection, so shortcuts that return a promise
    // and those that don't report errors the same way.
    Promise.try(run).catch(UnexpectedErrors.handle);
    return true;
  }

  /** Gets all keys that are typed into a field. */
  async onKeyboardEvent(event: KeyboardEvent, isDown: boolean, field: ItemField): Promise<void> {
    const { key } = event;
    // The tools get shortcuts, and with them what changes their meaning.
    if (event.isComposing || event.ctrlKey || event.metaKey || event.altKey) return;
    if (["Shift", "Control", "Alt", "Meta"].includes(key)) return;
    const isTyping = !this.isDynamicKeyinStatus(field);
    // With nothing typed there is nothing to take back, so Escape travels on to listeners further
    // up.
    if (key === "Escape" && !isTyping) return;
    // From here on the key belongs to the field. Otherwise listeners further up could act on the
    // same key.
    event.stopPropagation();
    if (["Enter", "Tab", "Escape", "ArrowUp", "ArrowDown"].includes(key)) {
      event.preventDefault();
      // The action belongs to the keydown; the keyup is only kept from going further.
      if (isDown) await this.doProcessControlKey(event, field, isTyping);
      return;
    }
    // A letter that the field accepts as text is typed, even if a shortcut has the same letter.
    const isLetter = letterShortcuts.has(key.toLowerCase()) && !this.itemFieldInputIsValid(key, field);
    if (isLetter) {
      event.preventDefault();
      // Without the check for `repeat`, holding a key would run its shortcut again and again.
      if (isDown && !event.repeat) this.runLetterShortcut(key);
      return;
    }
    if (key.length > 1) {
      // Keys that move the caret or delete.
      const changesText = key === "Backspace" || key === "Delete";
      // The status changes before the browser deletes, so the cursor can't overwrite the edited
      // text. The shortened text exists by the keyup and is evaluated then.
      if (changesText && isDown) this.setPartialKeyinStatus(field, false);
      if (changesText && !isDown) await this.processPartialInput(field);
      return;
    }
    await this.doProcessKey(event, isDown, field);
  }

  private async doProcessControlKey({ key, shiftKey }: KeyboardEvent, field: ItemField, isTyping: boolean) {
    if (key === "Tab") return this.acceptPartialInput(field, !shiftKey);
    if (key === "Escape") {
      this._unlockFieldInternal(field);
      TrivecShortcuts.itemFieldCompletedInput(field);
      // Writes the text only while the status is Dynamic, so it has to follow
      // `itemFieldCompletedInput`.
      this.onFieldValueChange(field);
      return this.refreshDecorationsAndDynamics();
    }
    if (key !== "Enter") {
      // The value takes the place of what was typed.
      TrivecShortcuts.itemFieldCompletedInput(field);
      this.getSavedValue(field, key === "ArrowUp");
      this.onFieldValueChange(field);
      return this.refreshDecorationsAndDynamics();
    }
    // Enter depends on the status at the time of the press: typed text is accepted, while in a
    // field that follows the cursor it sends the current point as a data point.
    if (isTyping) return this.acceptPartialInput(field);
    const { currentView } = this;
    if (!this.isActive || !currentView) return;
    // A copy, since `point` goes on changing with the cursor.
    await this.sendDataPoint(this.point.clone(), currentView);
    // The cursor is elsewhere: the fields show where it is from the new point.
    this.refreshDecorationsAndDynamics();
  }

  async doProcessKey(event: KeyboardEvent, isDown: boolean, field: ItemField): Promise<void> {
    if (!this.itemFieldInputIsValid(event.key, field)) {
      event.preventDefault();
      return;
    }
    // Replacements are tried first, then operators; what neither handles is an ordinary character.
    if (this.doProcessOverrideKey(event, isDown, field) || this.doProcessExpressionKey(event, isDown, field)) return;
    // Selects the shown value so that the browser replaces it with the character: "7" typed over
    // "3.25" leaves "7". Later characters find the status changed and are simply added.
    if (isDown) this.setPartialKeyinStatus(field, true);
    else await this.processPartialInput(field);
  }

  /** Puts signs in place of keys that are easier to reach. Returns whether the key is done with. */
  private doProcessOverrideKey(event: KeyboardEvent, isDown: boolean, field: ItemField): boolean {
    if (!TrivecViewportUI.controlProps.simplifiedInput) return false;
    const isAngle = field === ItemField.ANGLE_Item;
    // An empty replacement swallows the key: "^" gives "°" for an angle and nothing elsewhere.
    if (event.key === "^") return this.processReplacementKey(event, isDown, field, isAngle ? "°" : "");
    if (event.key === ";") return this.processReplacementKey(event, isDown, field, isAngle ? "°" : ":");
    return event.key === "." && this.processRepeatedKey(event, isDown, field, ":");
  }

  private processReplacementKey(event: KeyboardEvent, isDown: boolean, field: ItemField, replacement: string): boolean {
    event.preventDefault();
    const input = this.getInput(field);
    const { selectionStart: start, selectionEnd: end } = input;
    if (isDown && replacement !== "" && !this.isDynamicKeyinStatus(field) && start && end)
      input.setRangeText(replacement, start, end, "end");
    // The text is read when the key is released.
    return isDown;
  }

  private processRepeatedKey(event: KeyboardEvent, isDown: boolean, field: ItemField, replacement: string): boolean {
    const input = this.getInput(field);
    const { selectionStart: caret, selectionEnd: end, value } = input;
    // The second of two equal keys turns the first into the replacement. With "12." and the caret
    // at 3, another "." finds "." at index 2 and makes "12:". A selection, or a caret at 0, has no
    // such character before it.
    if (!caret || caret !== end || value[caret - 1] !== (isDown ? event.key : replacement)) return false;
    event.preventDefault();
    if (isDown) input.setRangeText(replacement, caret - 1, caret, "end");
    return isDown;
  }

  /** An operator continues the value that the field shows. */
  private doProcessExpressionKey({ key }: KeyboardEvent, isDown: boolean, field: ItemField): boolean {
    // "-" isn't among the operators, so over a value that follows the cursor it replaces the text,
    // as the beginning of a negative number.
    if (!isDown || !"+*/".includes(key) || !this.isDynamicKeyinStatus(field)) return false;
    this.setPartialKeyinStatus(field, false);
    const input = this.getInput(field);
    // With the caret at the end, the browser adds the operator there: "3.25" becomes "3.25*", and
    // a "2" after it makes "3.25*2".
    input.setSelectionRange(input.value.length, input.value.length);
    return true;
  }

  setPartialKeyinStatus(field: ItemField, selectAll: boolean): void {
    // Only the first change to a field that follows the cursor counts; later ones must not select,
    // and so lose, what was typed.
    if (!this.isDynamicKeyinStatus(field)) return;
    TrivecShortcuts.itemFieldNewInput(field);
    if (selectAll) this.getInput(field).select();
  }

  evaluateExpression(operator: string, a: number, b: number): number {
    return evaluateExpression(operator, a, b);
  }

  private evaluate(field: ItemField): number | string {
    const text = this.getInput(field).value;
    // Gives a number if the text is an expression, else the text itself for the field's own
    // parsing.
    return parseExpression(text, (operand) => this.parseFieldValue(field, operand)) ?? text;
  }

  /** Moves the point to what is being typed. */
  async processPartialInput(field: ItemField): Promise<void> {
    // A key can also be released in a field that follows the cursor; the value shown there must
    // not be taken for typed input.
    if (this.isDynamicKeyinStatus(field)) return;
    this.processFieldInput(field, this.evaluate(field), false);
    // Lets the tool see the new point without waiting for the mouse to move.
    ToolServices.toolAdmin.simulateMotionEvent();
  }

  /** Takes what was typed. With a direction, the next field or the one before gets the keyboard. */
  async acceptPartialInput(field: ItemField, forward?: boolean): Promise<void> {
    const value = this.evaluate(field);
    // Enter in an emptied field ends the input without a value, while Tab passes the empty text on
    // to the navigation.
    if (value === "" && forward === undefined) {
      TrivecShortcuts.itemFieldCompletedInput(field);
      this.onFieldValueChange(field);
    } else if (forward === undefined) await TrivecShortcuts.itemFieldAcceptInput(field, value);
    else await TrivecShortcuts.itemFieldNavigate(field, value, forward);
  }
}
