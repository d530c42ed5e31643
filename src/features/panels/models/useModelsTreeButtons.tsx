/*
 * Builds the header buttons that show, hide, invert or toggle many models at once. The models are
 * read once per connection and narrowed to the filtered ones, and the buttons act on the ids that
 * remain. Which models are visible is known to the viewport and not to React, so a listener
 * redraws the buttons when that changes. Failures of reading and of the actions go to
 * `UnexpectedErrors`.
 */
import { useEffect, useMemo, useReducer, useState } from "react";
import type { GeometricModel3dProps } from "#common/element/ModelProps.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { TreeHeaderButton } from "#features/panels/tree/TreeHeader.tsx";
import { useTreeWidgetTranslation } from "#features/panels/treeWidgetTexts.ts";
import {
  areAllModelsVisible,
  hideAllModels,
  invertAllModels,
  showAllModels,
  toggleModels,
} from "#features/panels/visibility/displayModels.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { SvgVisibilityHalf, SvgVisibilityHide, SvgVisibilityShow } from "#ui/kit/icons/icons.tsx";

interface HeaderModel {
  readonly id: Id64String;
  readonly isPlanProjection: boolean;
}

export interface ModelsTreeButtonsProps {
  readonly varnix: VarnixConnection;
  readonly viewport: Viewport | undefined;
  /** The only models that the buttons are about; all without it. */
  readonly filteredModels?: readonly Id64String[];
}

/** Returns the buttons that show and hide the models of a tree at once. */
export function useModelsTreeButtons({ varnix, viewport, filteredModels }: ModelsTreeButtonsProps): TreeHeaderButton[] {
  const { translate } = useTreeWidgetTranslation();
  const all = useModels(varnix);
  // The count itself is never read. Raising it makes React render again, and the states of the
  // buttons are then taken from the viewport.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  // What `addListener` returns serves as the cleanup of the effect, so a change of viewport
  // doesn't leave the old listener behind.
  useEffect(() => viewport?.onViewedModelsChanged.addListener(redraw), [viewport]);
  // An empty `filteredModels` leaves no models, while a missing one leaves all of them. Ids that
  // aren't among the models read are dropped.
  const models = useMemo(
    () => (filteredModels ? all.filter(({ id }) => filteredModels.includes(id)) : all),
    [all, filteredModels],
  );
  // The return has to stay below the hooks, because React needs the same hooks in the same order
  // on each render.
  if (!viewport?.view.isSpatialView()) return [];

  const idsOf = (list: readonly HeaderModel[]) => list.map(({ id }) => id);
  // Nobody waits for the promise of a click, so a rejection has to be caught here.
  const run = (action: Promise<void>) => void action.catch(UnexpectedErrors.handle);
  const toggle = (id: "toggle2d" | "toggle3d", list: readonly HeaderModel[]): TreeHeaderButton => {
    const ids = idsOf(list);
    // Taken at render time and passed on by the click, so the action reverses the state that the
    // button shows.
    const isActive = areAllModelsVisible(ids, viewport);
    return {
      id,
      label: translate(`modelsTree.buttons.${id}.tooltip`),
      icon: isActive ? <SvgVisibilityShow /> : <SvgVisibilityHide />,
      featureId: id === "toggle2d" ? "view2d" : "view3d",
      isPressed: isActive,
      isDisabled: ids.length === 0,
      onClick: () => run(toggleModels(ids, isActive, viewport)),
    };
  };
  const button = (
    id: "showAll" | "hideAll" | "invert",
    icon: React.ReactNode,
    act: (models: readonly Id64String[], viewport: Viewport) => Promise<void>,
    isDisabled = false,
  ): TreeHeaderButton => ({
    id,
    label: translate(`modelsTree.buttons.${id}.tooltip`),
    icon,
    featureId: id.toLowerCase(),
    isDisabled,
    onClick: () => run(act(idsOf(models), viewport)),
  });
  // "Hide all" is disabled when none of the models is viewed, which includes an empty list, as
  // `some` is false there.
  return [
    button("showAll", <SvgVisibilityShow />, showAllModels),
    button("hideAll", <SvgVisibilityHide />, hideAllModels, !models.some(({ id }) => viewport.viewsModel(id))),
    button("invert", <SvgVisibilityHalf />, invertAllModels),
    toggle(
      "toggle2d",
      models.filter(({ isPlanProjection }) => isPlanProjection),
    ),
    toggle(
      "toggle3d",
      models.filter(({ isPlanProjection }) => !isPlanProjection),
    ),
  ];
}

/**
 * One shared array keeps its identity, so setting it again when the list is already empty changes
 * no state.
 */
const noModels: readonly HeaderModel[] = [];

/** The models of things in space. Without an answer there are none. */
function useModels(varnix: VarnixConnection): readonly HeaderModel[] {
  const [models, setModels] = useState(noModels);
  useEffect(() => {
    // Belongs to one run of the effect. After a change of connection or an unmount, a late answer
    // neither replaces newer models nor reports its error.
    let isWanted = true;
    // Takes away the models of the previous connection while the new ones are being read.
    setModels(noModels);
    readModels(varnix).then(
      (found) => isWanted && setModels(found),
      (error: unknown) => isWanted && UnexpectedErrors.handle(error),
    );
    return () => {
      isWanted = false;
    };
  }, [varnix]);
  return models;
}

async function readModels(varnix: VarnixConnection): Promise<HeaderModel[]> {
  const models = await varnix.models.queryProps({
    from: "FundoCore.GeometricModel3d",
    where: `EXISTS (SELECT 1 FROM FundoCore.Element e WHERE e.EntoInstanceId = ModeledElement.Id
      AND e.EntoClassId IS (FundoCore.GeometricElement3d, FundoCore.InformationPartitionElement))`,
  });
  // `flatMap` drops a model without an id by returning an empty list for it. A missing
  // `isPlanProjection` counts as false, which puts the model under the 3d toggle.
  return models.flatMap((model) => {
    const { id, isPlanProjection = false } = model as GeometricModel3dProps;
    return id === undefined ? [] : [{ id, isPlanProjection }];
  });
}
