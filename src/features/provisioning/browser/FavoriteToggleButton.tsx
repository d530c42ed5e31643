/*
 * Draws a star button that adds something to the favourites or removes it. The button doesn't keep
 * the favourite state: isFavorite comes from the parent and picks both the callback and the label,
 * so the star changes only when the parent passes a new value. The only state here is whether a
 * callback is still running.
 */
import { Star } from "lucide-react";
import { useState } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import "./FavoriteToggleButton.css";

const SvgStar = createLineIcon(Star);

export interface FavoriteToggleButtonProps {
  readonly isFavorite: boolean;
  readonly onAddToFavorites: () => Promise<void>;
  readonly onRemoveFromFavorites: () => Promise<void>;
  readonly addLabel: string;
  readonly removeLabel: string;
  readonly disabled?: boolean;
  readonly className?: string;
  /** Draws it without a background. */
  readonly transparent?: boolean;
}

/** Makes something a favourite, or takes that back. Nothing is done twice at a time. */
export function FavoriteToggleButton({
  isFavorite,
  onAddToFavorites,
  onRemoveFromFavorites,
  addLabel,
  removeLabel,
  disabled,
  className,
  transparent,
}: FavoriteToggleButtonProps) {
  const [isBusy, setBusy] = useState(false);
  const toggle = async () => {
    if (isBusy) return;
    setBusy(true);
    try {
      await (isFavorite ? onRemoveFromFavorites() : onAddToFavorites());
    } catch (error) {
      UnexpectedErrors.handle(error);
    } finally {
      // Runs after success and failure alike, so a failed call leaves the button usable for
      // another try.
      setBusy(false);
    }
  };
  return (
    <IconButton
      styleType="borderless"
      label={isFavorite ? removeLabel : addLabel}
      aria-pressed={isFavorite}
      // It keeps the focus while it works.
      aria-disabled={disabled || isBusy || undefined}
      className={joinClasses("favoriteIcon", isFavorite && "isFavorite", transparent && "transparent", className)}
      onClick={(event) => {
        // Keeps the click from also reaching handlers on elements around the button.
        event.stopPropagation();
        // aria-disabled only announces the state and doesn't hold back clicks, so disabled is
        // checked here and isBusy in toggle.
        if (!disabled) void toggle();
      }}
    >
      <SvgStar />
    </IconButton>
  );
}
