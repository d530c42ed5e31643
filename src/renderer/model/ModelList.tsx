import { useEffect, useReducer } from "react";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { text } from "#renderer/texts.ts";
import { SvgItem, SvgLayers, SvgVisibilityHide, SvgVisibilityShow } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import type { ModelContents, ModelSummary } from "./ModelContents.ts";

export interface ModelListProps {
  readonly contents: ModelContents;
  /** The model whose elements are listed. */
  readonly shown: ModelSummary;
  readonly onShow: (model: Id64String) => void;
  readonly viewport: ScreenViewport | undefined;
}

/** The parts that a model is divided into. Those that the view can draw are switched on and off here. */
export function ModelList({ contents, shown, onShow, viewport }: ModelListProps) {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => viewport?.onViewedModelsChanged.addListener(redraw), [viewport]);
  return (
    <section className="models" aria-labelledby="models-title">
      <div className="panel-title">
        <h2 id="models-title">{text("models")}</h2>
      </div>
      <ul className="rows">
        {contents.models.map(({ id, name, elementCount, isGeometric }) => {
          const isVisible = viewport?.viewsModel(id) ?? false;
          return (
            <li key={id}>
              <button type="button" className="row" aria-current={id === shown.id} onClick={() => onShow(id)}>
                {isGeometric ? <SvgItem /> : <SvgLayers />}
                <span className="name">{name}</span> <span className="count">{elementCount}</span>
              </button>
              {viewport && isGeometric && (
                <IconButton
                  styleType="borderless"
                  size="small"
                  className="eye"
                  aria-pressed={isVisible}
                  label={text("show", { name })}
                  onClick={() => viewport.changeModelDisplay(id, !isVisible)}
                >
                  {isVisible ? <SvgVisibilityShow /> : <SvgVisibilityHide />}
                </IconButton>
              )}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
