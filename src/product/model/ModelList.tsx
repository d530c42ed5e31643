import { useEffect, useReducer, useRef } from "react";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { text } from "#product/texts.ts";
import { SvgDrawing, SvgItem, SvgLayers, SvgVisibilityHide, SvgVisibilityShow } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import type { ModelContents, ModelSummary } from "./ModelContents.ts";
import { scrollToRow } from "./scrollToRow.ts";

/** What people come for first: the things themselves, then their drawings, then what defines them. */
const groups = [
  { kind: "spatial", title: undefined, ModelIcon: SvgItem },
  { kind: "drawing", title: "drawings", ModelIcon: SvgDrawing },
  { kind: undefined, title: "definitions", ModelIcon: SvgLayers },
] as const;

/** Returns the models in the order of their list. */
export function sortModels(models: readonly ModelSummary[]): readonly ModelSummary[] {
  return groups.flatMap((group) => models.filter(({ kind }) => kind === group.kind));
}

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
  useEffect(() => viewport?.onChangeView.addListener(redraw), [viewport]);
  const rows = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list follows the selection
  useEffect(() => {
    const row = rows.current?.querySelector("[aria-current=true]");
    if (rows.current && row) scrollToRow(rows.current, row);
  }, [shown]);
  // A drawing has a view of its own, in which nothing else can be shown.
  const hasEyes = viewport?.view.isSpatialView() ?? false;
  return (
    <section className="models" aria-label={text("models")}>
      <div ref={rows} className="rows">
        {groups.map(({ kind, title, ModelIcon }) => {
          const models = contents.models.filter((model) => model.kind === kind);
          if (models.length === 0) return null;
          const hasTitle = title !== undefined && models.length < contents.models.length;
          return (
            <div key={kind ?? ""}>
              {hasTitle && <h3>{text(title)}</h3>}
              <ul>
                {models.map(({ id, name, elementCount }) => {
                  const isVisible = viewport?.viewsModel(id) ?? false;
                  return (
                    <li key={id}>
                      <button type="button" className="row" aria-current={id === shown.id} onClick={() => onShow(id)}>
                        <ModelIcon />
                        <span className="name">{name}</span>{" "}
                        <span className="count">{text("number", { value: elementCount })}</span>
                      </button>
                      {hasEyes && kind === "spatial" && (
                        <IconButton
                          styleType="borderless"
                          size="small"
                          className="eye"
                          aria-pressed={isVisible}
                          label={text("show", { name })}
                          onClick={() => viewport?.changeModelDisplay(id, !isVisible)}
                        >
                          {isVisible ? <SvgVisibilityShow /> : <SvgVisibilityHide />}
                        </IconButton>
                      )}
                    </li>
                  );
                })}
              </ul>
            </div>
          );
        })}
      </div>
    </section>
  );
}
