/*
 * Provides buttons for the popups of editors: a pair that ends the edit with OK or Cancel, and a
 * button that shows an icon from its spec. They keep no state and only pass clicks on to their
 * owner, which decides what happens next.
 */
import type { ComponentPropsWithRef } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { SvgCheckmark, SvgClose } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { UiComponents } from "#ui/property/UiComponents.ts";

export interface PopupOkCancelButtonsProps {
  readonly onOk: () => void;
  readonly onCancel: () => void;
}

/** Ends what people do in the box of an editor. */
export function PopupOkCancelButtons({ onOk, onCancel }: PopupOkCancelButtonsProps) {
  const { translate } = UiComponents.useTranslation();
  return (
    <div className="components-popup-bottom-buttons">
      <IconButton
        className="components-popup-large-button components-popup-ok-button"
        data-testid="components-popup-ok-button"
        styleType="cta"
        label={translate("dialog.ok")}
        onClick={onOk}
      >
        <SvgCheckmark />
      </IconButton>
      <IconButton
        className="components-popup-large-button components-popup-cancel-button"
        data-testid="components-popup-cancel-button"
        label={translate("dialog.cancel")}
        onClick={onCancel}
      >
        <SvgClose />
      </IconButton>
    </div>
  );
}

/**
 * Takes the attributes of a normal button, except that `onClick` gets no event.
 */
export interface IconItemProps extends Omit<ComponentPropsWithRef<"button">, "onClick"> {
  readonly icon: IconSpec;
  readonly onClick?: () => void;
}

/** A button with an icon, such as one of several to choose from. */
export function IconItem({ icon, onClick, className, ...attributes }: IconItemProps) {
  // The order of the attributes matters. Callers can replace `type`, which is "button" so that a
  // click doesn't submit a form around it. The class and the click handler come after the spread,
  // so a caller's class is joined to the button's own instead of replacing it.
  return (
    <button
      type="button"
      {...attributes}
      className={joinClasses("components-icon-swatch", className)}
      onClick={() => onClick?.()}
    >
      <SpecIcon iconSpec={icon} />
    </button>
  );
}
