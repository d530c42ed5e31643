import type { ReactNode } from "react";
import { SvgModelFile } from "#ui/kit/icons/icons.tsx";
import { text } from "./texts.ts";
import "./ModelTile.css";

export interface TileStatus {
  readonly icon: ReactNode;
  readonly text: string;
}

export interface ModelTileProps {
  readonly name: string;
  readonly description?: string;
  /** The address of a picture. */
  readonly picture?: string;
  readonly status?: TileStatus;
  /** Stands over the picture. */
  readonly mark?: ReactNode;
  /** Why the model can't be opened now. The tile is grey then. */
  readonly obstacle?: string;
  readonly onOpen: () => void;
}

/** A model to open, with its picture and where it is. */
export function ModelTile({ name, description, picture, status, mark, obstacle, onOpen }: ModelTileProps) {
  return (
    <article className="model-tile" data-away={obstacle !== undefined || undefined}>
      <button type="button" aria-disabled={obstacle !== undefined || undefined} onClick={obstacle ? undefined : onOpen}>
        <span className="picture" data-action={obstacle ? undefined : text("open")}>
          {picture ? <img src={picture} alt="" /> : <SvgModelFile className="placeholder" />}
        </span>
        <span className="text">
          <span className="name">{name}</span>
          {description && <span className="description">{description}</span>}
          {status && (
            <span className="status">
              {status.icon}
              {status.text}
            </span>
          )}
        </span>
      </button>
      {mark}
    </article>
  );
}
