import type { ComponentPropsWithRef, ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import * as icons from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import "./Alert.css";

const typeIcons = {
  informational: icons.SvgInfoCircular,
  positive: icons.SvgStatusSuccess,
  warning: icons.SvgStatusWarning,
  negative: icons.SvgStatusError,
};

export interface AlertProps extends Omit<ComponentPropsWithRef<"div">, "title"> {
  readonly type?: keyof typeof typeIcons;
  readonly title?: ReactNode;
  /** Called by the button that closes the alert, which is only there with it. */
  readonly onClose?: () => void;
}

/** Says what is wrong, or good to know, where it matters. */
export function Alert({ type = "informational", title, onClose, className, children, ...attributes }: AlertProps) {
  const TypeIcon = typeIcons[type];
  const { translate } = useTranslation();
  return (
    <div
      role={type === "negative" ? "alert" : undefined}
      {...attributes}
      className={joinClasses("dxu-alert", className)}
      data-dxu-status={type}
    >
      <TypeIcon />
      <div className="dxu-alert-text">
        {title && <strong>{title}</strong>}
        {children}
      </div>
      {onClose && (
        <IconButton styleType="borderless" size="small" label={translate("general.close")} onClick={onClose}>
          <icons.SvgCloseSmall />
        </IconButton>
      )}
    </div>
  );
}

export interface NonIdealStateProps extends Omit<ComponentPropsWithRef<"div">, "children"> {
  readonly svg?: ReactNode;
  readonly heading?: ReactNode;
  readonly description?: ReactNode;
  /** What can be done about it. */
  readonly actions?: ReactNode;
}

/** Stands where there is nothing to show, says why, and what to do next. */
export function NonIdealState({ svg, heading, description, actions, className, ...attributes }: NonIdealStateProps) {
  return (
    <div {...attributes} className={joinClasses("dxu-non-ideal-state", className)}>
      {svg}
      {heading && <div className="dxu-non-ideal-state-title">{heading}</div>}
      {description && <div className="dxu-non-ideal-state-description">{description}</div>}
      {actions && <div className="dxu-non-ideal-state-action">{actions}</div>}
    </div>
  );
}
