import { QoUiEvent } from "#core/events/QoUiEvent.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { QuantityType } from "#frontend/quantity/QuantityType.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import { CompassMode, ItemField, RotationMode } from "#frontend/tools/trivec/TrivecState.ts";
import { TrivecViewportUI } from "#frontend/tools/trivec/TrivecViewportUI.ts";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";

const compassModeToKeyMap = new Map([
  [CompassMode.Polar, "polar"],
  [CompassMode.Rectangular, "rectangular"],
] as const);

const rotationModeToKeyMap = new Map([
  [RotationMode.Top, "top"],
  [RotationMode.Front, "front"],
  [RotationMode.Side, "side"],
  [RotationMode.View, "view"],
  [RotationMode.ACS, "acs"],
  [RotationMode.Context, "context"],
] as const);

const { translate } = frameworkTexts;

/** The aid for exact points, with its fields beside the compass or in a `TrivecFieldContainer`. */
export class FrameworkTrivec extends TrivecViewportUI {
  /** Whether people get a message when the compass works otherwise, or takes its axes from elsewhere. */
  static displayNotifications = false;

  /** Raised when a field has another value, or is locked or free. */
  readonly onFieldChanged = new QoUiEvent<{ readonly field: ItemField }>();

  /** Returns the value of a field of the running app's aid as people read it. */
  static getFieldDisplayValue(field: ItemField): string {
    const value = VarnixApp.trivec.getValueByIndex(field);
    const type = field === ItemField.ANGLE_Item ? QuantityType.Angle : QuantityType.Length;
    const spec = VarnixApp.quantityFormatter.findFormatterSpecByQuantityType(type);
    return spec ? VarnixApp.quantityFormatter.formatQuantity(value, spec) : `${value}`;
  }

  override onFieldValueChange(field: ItemField): void {
    super.onFieldValueChange(field);
    this.onFieldChanged.emit({ field });
  }

  override onCompassModeChange(): void {
    super.onCompassModeChange();
    this.outputCompassModeMessage();
  }

  override onRotationModeChange(): void {
    super.onRotationModeChange();
    this.outputRotationMessage();
  }

  outputCompassModeMessage(): void {
    const modeString = translate(`trivec.compassMode.${compassModeToKeyMap.get(this.compassMode) ?? "polar"}`);
    this.outputInfoMessage(translate("trivec.compassModeSet", { modeString }));
  }

  outputRotationMessage(): void {
    const rotationString = translate(`trivec.rotation.${rotationModeToKeyMap.get(this.rotationMode) ?? "top"}`);
    this.outputInfoMessage(translate("trivec.rotationSet", { rotationString }));
  }

  private outputInfoMessage(text: string): void {
    if (!FrameworkTrivec.displayNotifications) return;
    VarnixApp.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Info, text));
  }
}
