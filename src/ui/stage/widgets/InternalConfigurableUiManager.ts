import { UiError } from "#ui/kit/foundation/UiError.ts";
import { getLoggerCategory } from "#ui/stage/getLoggerCategory.ts";
import type { ConfigurableCreateInfo, ConfigurableUiControl } from "./ConfigurableUiControl.ts";

/** Each class has options of its own: whoever names it hands over what it wants. */
export type ConfigurableUiControlConstructor = new (
  info: ConfigurableCreateInfo,
  options: never,
) => ConfigurableUiControl;

const category = getLoggerCategory("InternalConfigurableUiManager");
const constructors = new Map<string, ConfigurableUiControlConstructor>();
let wrapperElement: HTMLElement | undefined;

/** The classes of controls that screens name by an id. */
export const InternalConfigurableUiManager = {
  /** The last class registered under an id counts. */
  register(classId: string, Control: ConfigurableUiControlConstructor): void {
    constructors.set(classId, Control);
  },

  unregister(classId: string): void {
    constructors.delete(classId);
  },

  isRegistered(classId: string): boolean {
    return constructors.has(classId);
  },

  /** Makes a control. Call its `initialize` afterwards. */
  create(classId: string, uniqueId: string, options?: unknown): ConfigurableUiControl {
    const Constructor = constructors.get(classId);
    if (!Constructor) throw new UiError(category, `No control is registered as '${classId}'`);
    return Reflect.construct(Constructor, [{ classId, uniqueId, id: uniqueId }, options]);
  },

  /** The element around the screens of the framework. What opens without an anchor opens there. */
  getWrapperElement(): HTMLElement {
    return wrapperElement ?? document.body;
  },

  getWrapperDocument(): Document {
    return InternalConfigurableUiManager.getWrapperElement().ownerDocument;
  },

  setWrapperElement(element: HTMLElement | undefined): void {
    wrapperElement = element;
  },
};
