/*
 * Places a `Calculator` in a popup that takes the focus, and turns the icon's specification into
 * the node that the calculator expects. The number leaves through `onOk`; neither way out closes
 * the popup here, so the caller has to.
 */
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { PlacedPopup, type PlacedPopupProps } from "#ui/popups/PlacedPopup.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { Calculator, type CalculatorProps } from "./Calculator.tsx";

export interface CalculatorPopupProps
  extends Omit<PlacedPopupProps, "placement" | "children">,
    Pick<CalculatorProps, "initialValue" | "onOk"> {
  readonly resultIcon?: IconSpec;
}

/** A calculator at a place of the page. */
export function CalculatorPopup({ initialValue, resultIcon, onOk, ...popup }: CalculatorPopupProps) {
  const { translate } = useTranslation();
  // `onCancel` is used twice: the spread gives it to the popup, and the calculator gets it for its
  // cancel button.
  return (
    <PlacedPopup {...popup} moveFocus aria-label={translate("calculator.label")} className="uifw-popup-box">
      <Calculator
        initialValue={initialValue}
        resultIcon={resultIcon && <SpecIcon iconSpec={resultIcon} />}
        onOk={onOk}
        onCancel={popup.onCancel}
      />
    </PlacedPopup>
  );
}
