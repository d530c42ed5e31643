/*
 * Draws one button that either plays or pauses, and keeps no state of its own.
 */
import { SvgPause, SvgPlay } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";

export interface PlayButtonProps {
  /**
   * Decides the icon, the label and which callback a click calls. The caller has to change it
   * after a click.
   */
  readonly isPlaying: boolean;
  readonly onPlay?: () => void;
  readonly onPause?: () => void;
}

export function PlayButton({ isPlaying, onPlay, onPause }: PlayButtonProps) {
  const { translate } = UiVarnixComponents.useTranslation();
  return (
    <IconButton
      styleType="borderless"
      label={translate(isPlaying ? "timeline.pause" : "timeline.play")}
      onClick={() => (isPlaying ? onPause?.() : onPlay?.())}
    >
      {isPlaying ? <SvgPause /> : <SvgPlay />}
    </IconButton>
  );
}
