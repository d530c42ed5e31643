import { type ReactNode, useCallback } from "react";
import { SvgModel } from "#ui/kit/icons/icons.tsx";
import { text } from "./texts.ts";
import { focusLeftModel } from "./tileFocus.ts";
import "./ModelTile.css";

export interface ModelTileProps {
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  /** What else people may want to know of it. */
  readonly title?: string;
  /** The address of a picture. */
  readonly picture?: string;
  readonly status?: ReactNode;
  /** Stands over the picture. */
  readonly mark?: ReactNode;
  /** Stands beside the status. */
  readonly action?: ReactNode;
  /** Whether the model can't be reached now. The status says why. */
  readonly isAway?: boolean;
  /** Absent while the model is being opened. */
  readonly onOpen: (() => void) | undefined;
}

/** A model to open, with its picture and where it is. */
export function ModelTile({
  id,
  name,
  description,
  title,
  picture,
  status,
  mark,
  action,
  isAway = false,
  onOpen,
}: ModelTileProps) {
  const canOpen = onOpen !== undefined && !isAway;
  return (
    <article className="model-tile" data-away={isAway || undefined} data-has-action={Boolean(action) || undefined}>
      <button
        ref={useCallback((tile: HTMLElement | null) => focusLeftModel(id, tile), [id])}
        type="button"
        title={title}
        aria-disabled={!canOpen || undefined}
        onClick={canOpen ? onOpen : undefined}
      >
        <span className="picture" data-action={canOpen ? text("open") : undefined}>
          {picture ? <img src={picture} alt="" /> : <SvgModel className="placeholder" />}
        </span>
        <span className="text">
          <span className="name">{name}</span>
          <span className="description">{description}</span>
          <span className="status">{status}</span>
        </span>
      </button>
      {mark && <div className="mark">{mark}</div>}
      {action && <div className="action">{action}</div>}
    </article>
  );
}
