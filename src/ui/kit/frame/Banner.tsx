import { type ComponentPropsWithRef, isValidElement, type ReactElement, type ReactNode } from "react";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useTranslation } from "#ui/kit/foundation/useTranslation.ts";
import { Icon } from "#ui/kit/icons/Icon.tsx";
import * as icons from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import type { Tone } from "#ui/kit/progress/ProgressBar.tsx";
import "./Banner.css";

const toneIcons = {
  neutral: undefined,
  accent: icons.SvgInfoCircular,
  info: icons.SvgInfoCircular,
  positive: icons.SvgStatusSuccess,
  attention: icons.SvgStatusWarning,
  critical: icons.SvgStatusError,
} as const satisfies Readonly<Record<Tone, unknown>>;

export interface BannerProps extends ComponentPropsWithRef<"div"> {
  readonly message: ReactNode;
  /** Says in a word or two what the message is about. */
  readonly label: ReactNode;
  readonly actions?: ReactNode;
  /** Called by the button that dismisses the banner, which is only there with it. */
  readonly onDismiss?: () => void;
  /** The address of a drawing, or the drawing itself. That of the tone when absent. */
  readonly icon?: string | ReactElement;
  readonly tone?: Tone;
}

/** A message that belongs to what stands below it. */
export function Banner({
  message,
  label,
  actions,
  onDismiss,
  icon,
  tone = "neutral",
  className,
  ...attributes
}: BannerProps) {
  const ToneIcon = toneIcons[tone];
  const { translate } = useTranslation();
  return (
    <div {...attributes} className={joinClasses("✨Banner", className)} data-_gm-tone={tone}>
      {typeof icon === "string" ? <Icon href={icon} /> : (icon ?? (ToneIcon && <ToneIcon />))}
      {isValidElement(label) ? label : <strong>{label}</strong>}
      <span className="✨BannerMessage">{message}</span>
      {actions}
      {onDismiss && (
        <IconButton styleType="borderless" size="small" label={translate("general.close")} onClick={onDismiss}>
          <icons.SvgCloseSmall />
        </IconButton>
      )}
    </div>
  );
}
