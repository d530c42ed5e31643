import { SvgVisibilityHalf, SvgVisibilityHide, SvgVisibilityShow } from "#ui/kit/icons/icons.tsx";
import type { VisibilityStatus } from "./VisibilityStatus.ts";
import "./EyeButton.css";

export interface EyeButtonProps {
  /** `undefined` leaves the place empty until it is known. */
  readonly status: VisibilityStatus | undefined;
  readonly onChange: (isShown: boolean) => void;
  /** 0 where people reach it by Tab. In trees the row has the focus. */
  readonly tabIndex?: number;
}

const icons = {
  visible: <SvgVisibilityShow />,
  hidden: <SvgVisibilityHide />,
  partial: <SvgVisibilityHalf />,
} as const;

const checked = { visible: true, hidden: false, partial: "mixed" } as const;

/** Says whether something is shown, and changes that. What is partly shown is shown as a whole first. */
export function EyeButton({ status, onChange, tabIndex = -1 }: EyeButtonProps) {
  if (!status) return <span className="tw-eye" />;
  const { state, tooltip, isDisabled } = status;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a box can't show an eye
    <button
      type="button"
      role="checkbox"
      aria-checked={checked[state]}
      aria-label={tooltip}
      title={tooltip}
      disabled={isDisabled}
      tabIndex={tabIndex}
      className="tw-eye"
      data-state={state}
      onClick={() => onChange(state !== "visible")}
    >
      {icons[state]}
    </button>
  );
}
