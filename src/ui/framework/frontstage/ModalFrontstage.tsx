import { type ComponentPropsWithRef, type ReactNode, useState } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { Text } from "#ui/kit/frame/Text.tsx";
import type { IconSpec } from "#ui/kit/icons/IconSpec.ts";
import { SvgArrowLeft } from "#ui/kit/icons/icons.tsx";
import { SpecIcon } from "#ui/kit/icons/SpecIcon.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { useFocusInside } from "#ui/kit/overlay/Popup.tsx";
import { OverlayPortal, useOverlay, useZIndex } from "#ui/kit/overlay/useOverlay.tsx";
import { useTranslation } from "#ui/stage/frameworkTexts.ts";
import { modalFrontstages } from "#ui/stage/frontstage/modalFrontstages.ts";
import "./ModalFrontstage.css";

export interface ModalFrontstageProps extends Omit<ComponentPropsWithRef<"div">, "title"> {
  readonly isOpen?: boolean;
  readonly title: string;
  /** Called by the back button, and then `closeModal`. */
  readonly navigateBack?: () => void;
  readonly closeModal?: () => void;
  /** Instead of the usual back button. */
  readonly backButton?: ReactNode;
  /** At the right end of the bar. */
  readonly appBarRight?: ReactNode;
  readonly hideHeader?: boolean;
}

/** A page over the whole window, with a way back to what it covers. */
export function ModalFrontstage({
  isOpen = false,
  title,
  navigateBack,
  closeModal,
  backButton,
  appBarRight,
  hideHeader = false,
  ref,
  className,
  style,
  children,
  ...attributes
}: ModalFrontstageProps) {
  const [element, setElement] = useState<HTMLDivElement | null>(null);
  const zIndex = useZIndex("modal-frontstage");
  const goBack = () => {
    navigateBack?.();
    closeModal?.();
  };
  useOverlay(isOpen ? element : null, {
    zIndex,
    isModal: true,
    onKeyDown: ({ key }) => {
      if (key !== "Escape") return false;
      goBack();
      return true;
    },
  });
  // The title is read out first. On the button, its tooltip would cover the page.
  useFocusInside(element, isOpen, hideHeader ? undefined : "h1");
  return (
    <OverlayPortal zIndex={zIndex}>
      <div
        {...attributes}
        ref={useRefs(ref, setElement)}
        role="dialog"
        aria-modal
        aria-label={title}
        className={joinClasses("uifw-modal-frontstage", isOpen && "uifw-open", className)}
        style={{ zIndex, ...style }}
      >
        {hideHeader ? (
          children
        ) : (
          <>
            <div className="uifw-modal-frontstage-bar">
              {backButton ?? <ModalFrontstageButton onClick={goBack} />}
              <Text as="h1" variant="headline" tabIndex={-1}>
                {title}
              </Text>
              {appBarRight && <div className="uifw-app-bar-right">{appBarRight}</div>}
            </div>
            <div className="uifw-modal-frontstage-content">{children}</div>
          </>
        )}
      </div>
    </OverlayPortal>
  );
}

export interface ModalFrontstageButtonProps {
  readonly label?: string;
  readonly icon?: IconSpec;
  readonly onClick?: () => void;
}

/** Leads back to what a modal screen covers. */
export function ModalFrontstageButton({
  label,
  icon = <SvgArrowLeft />,
  onClick = modalFrontstages.closeModalFrontstage,
}: ModalFrontstageButtonProps) {
  const { translate } = useTranslation();
  return (
    <IconButton
      styleType="borderless"
      label={label ?? translate("modalFrontstage.backButtonTitle")}
      onClick={() => onClick()}
    >
      <SpecIcon iconSpec={icon} />
    </IconButton>
  );
}
