import {
  type ComponentPropsWithRef,
  createContext,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useContext,
} from "react";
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
  negative: icons.SvgStatusError,
} as const satisfies Readonly<Record<Tone, unknown>>;

const BannerContext = createContext<Tone>("neutral");

export interface BannerProviderProps {
  readonly tone?: Tone;
  readonly children?: ReactNode;
}

/** Tells the parts of a banner its tone. */
export function BannerProvider({ tone = "neutral", children }: BannerProviderProps) {
  return <BannerContext value={tone}>{children}</BannerContext>;
}

/** The frame of a banner that is made of its parts. */
export function BannerRoot({ className, ...attributes }: ComponentPropsWithRef<"div">) {
  return (
    <div {...attributes} className={joinClasses("✨Banner", className)} data-_gm-tone={useContext(BannerContext)} />
  );
}

export interface BannerIconProps extends ComponentPropsWithRef<"span"> {
  /** The address of a drawing. That of the tone when absent. */
  readonly href?: string;
}

export function BannerIcon({ href, ...attributes }: BannerIconProps) {
  const ToneIcon = toneIcons[useContext(BannerContext)];
  if (href) return <Icon {...attributes} href={href} />;
  return (
    ToneIcon && (
      <Icon {...attributes}>
        <ToneIcon />
      </Icon>
    )
  );
}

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
export function Banner({ message, label, actions, onDismiss, icon, tone, ...attributes }: BannerProps) {
  const { translate } = useTranslation();
  return (
    <BannerProvider tone={tone}>
      <BannerRoot {...attributes}>
        {isValidElement(icon) ? icon : <BannerIcon href={icon} />}
        {isValidElement(label) ? label : <strong>{label}</strong>}
        <span className="✨BannerMessage">{message}</span>
        {actions}
        {onDismiss && (
          <IconButton styleType="borderless" size="small" label={translate("general.close")} onClick={onDismiss}>
            <icons.SvgCloseSmall />
          </IconButton>
        )}
      </BannerRoot>
    </BannerProvider>
  );
}
