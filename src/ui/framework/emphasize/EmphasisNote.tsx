/*
 * Describes in one line of text what is isolated, hidden and emphasized in the active view, with a
 * link that undoes it. An effect listens to four events of the viewport and starts a new
 * description on each; descriptions are asynchronous, so a run number lets only the latest one set
 * the text. The description gathers its parts in a fixed order, and each part asks the connection
 * for a name or a count.
 */
import { useEffect, useState } from "react";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { EmphasizeElements } from "#frontend/viewport/EmphasizeElements.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { getTextLocale } from "#ui/kit/foundation/textLocale.ts";
import { Anchor } from "#ui/kit/frame/Text.tsx";
import { frameworkTexts } from "#ui/stage/frameworkTexts.ts";
import { useActiveViewport } from "#ui/stage/state/activeViewport.ts";
import { showAllInView } from "./emphasizeHandler.ts";
import { HideIsolateEmphasizeManager } from "./HideIsolateEmphasizeManager.ts";
import { ModelOverrideProvider, SubCategoryOverrideProvider } from "./overrideProviders.ts";
import "./EmphasisNote.css";

const { translate } = frameworkTexts;

/** Says what is isolated, hidden and emphasized in the active view, and shows all again. */
export function EmphasisNote() {
  const text = useDescription(useActiveViewport());
  if (!text) return null;
  return (
    <div className="uifw-emphasis-note">
      <span role="status">{text}</span>
      <Anchor onClick={() => void showAllInView().catch(UnexpectedErrors.handle)}>
        {translate("emphasize.showAll")}
      </Anchor>
    </div>
  );
}

function useDescription(viewport: ScreenViewport | undefined): string {
  const [text, setText] = useState("");
  useEffect(() => {
    if (!viewport) return undefined;
    // Counts the runs: when run 1 ends after run 2 has begun, its text is out of date and is
    // dropped.
    let lastRun = 0;
    const update = async () => {
      const run = ++lastRun;
      const description = viewport.hasView ? await describeEmphasis(viewport) : "";
      if (run === lastRun) setText(description);
    };
    // A model that closes meanwhile answers no questions.
    const report = (error: unknown) => viewport.hasView && viewport.varnix.isOpen && UnexpectedErrors.handle(error);
    const start = () => void update().catch(report);
    start();
    const removals = [
      viewport.onChangeView,
      viewport.onViewedModelsChanged,
      viewport.onViewedCategoriesChanged,
      viewport.onFeatureOverridesChanged,
    ].map((event) => event.addListener(start));
    return () => {
      // NaN equals nothing, itself included, and stays NaN when incremented, so no run that is
      // still under way can set the text after this.
      lastRun = Number.NaN;
      for (const remove of removals) remove();
      // Keeps the text of the old viewport from standing under the next one until its first run
      // ends.
      setText("");
    };
  }, [viewport]);
  return text;
}

/** Returns what differs from the view as it was opened, such as "Envelope isolated, 11 elements emphasized". */
async function describeEmphasis(viewport: ScreenViewport): Promise<string> {
  const { varnix, view } = viewport;
  const parts: Promise<string>[] = [];
  const add = (state: "isolated" | "hidden" | "emphasized", kind: Kind, ids: Ids | undefined) => {
    // An empty or absent set adds no part, so callers needn't test for one.
    if (ids && Id64.sizeOf(ids) > 0)
      parts.push(nameAll(varnix, kind, ids).then((what) => translate(`emphasize.${state}`, { what })));
  };
  /** Names the smaller part: what is left, or what is gone. */
  const addHidden = (kind: Kind, hidden: readonly Id64String[], shown: ReadonlySet<Id64String>) => {
    // With 2 shown and 5 hidden, the 2 are called isolated; with 5 shown and 2 hidden, or equally
    // many, the hidden ones are named. Where nothing is shown, there is nothing to call isolated,
    // so the hidden ones are named too.
    if (shown.size > 0 && shown.size < hidden.length) add("isolated", kind, shown);
    else add("hidden", kind, hidden);
  };
  // Both are called without their class as this, so they mustn't use it.
  const { getHiddenModels, getHiddenCategories } = HideIsolateEmphasizeManager;
  if (view.isSpatialView()) addHidden("models", getHiddenModels(viewport), view.modelSelector.models);
  addHidden("categories", getHiddenCategories(viewport), view.categorySelector.categories);
  const elements = EmphasizeElements.get(viewport);
  const { neverDrawn } = viewport;
  // Elements that are never drawn are named as hidden, and would otherwise count as isolated or
  // emphasized as well.
  const leaveOutHidden = (ids?: ReadonlySet<Id64String>) =>
    ids && neverDrawn?.size ? CompactIdSet.subtract(ids, neverDrawn) : ids;
  const isolated = elements?.getIsolatedElements(viewport);
  const shown = leaveOutHidden(isolated);
  // Where people have hidden all that was isolated, the view is empty because of both.
  add("isolated", "elements", shown?.size ? shown : isolated);
  add("hidden", "elements", neverDrawn);
  add("emphasized", "models", viewport.findFeatureOverrideProviderOfType(ModelOverrideProvider)?.modelIds);
  const subCategoryIds = viewport.findFeatureOverrideProviderOfType(SubCategoryOverrideProvider)?.subCategoryIds;
  add("emphasized", "categories", varnix.subcategories.findCategoriesOf(new Set(subCategoryIds)));
  add("emphasized", "elements", leaveOutHidden(elements?.getEmphasizedElements(viewport)));
  // Promise.all keeps the order in which the parts were added, whichever query ends first.
  return new Intl.ListFormat(getTextLocale(), { type: "unit" }).format(await Promise.all(parts));
}

type Kind = "elements" | "categories" | "models";
type Ids = ReadonlySet<Id64String> | readonly Id64String[];

/** Whatever lies within another one of them, as windows in a wall, isn't counted. A model has the id of an element. */
const query = `SELECT COUNT(*), MIN(COALESCE(NULLIF(UserLabel, ''), CodeValue)) FROM FundoCore.Element
  WHERE InVirtualSet(:ids, EntoInstanceId) AND (Parent.Id IS NULL OR NOT InVirtualSet(:ids, Parent.Id))`;

/** Returns the name of one thing, or how many there are. */
async function nameAll(varnix: VarnixConnection, kind: Kind, ids: Ids): Promise<string> {
  const reader = varnix.createQueryReader(query, new QueryBinder().bindIdSet("ids", ids));
  const [[count, name]] = (await reader.toArray()) as [[count: number, name?: string]];
  // A wall and the 3 windows in it count as 1, so the wall's name is returned. Two walls give the
  // count text, as does one thing without a name. Where the query counts none, the number of ids
  // stands in.
  return (count === 1 && name) || translate(`emphasize.${kind}Count`, { count: count || Id64.sizeOf(ids) });
}
