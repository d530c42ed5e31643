/*
 * Decides which instances a request for content is about and which fields are shown of them.
 * `selectContent` turns each specification of the content rules into sets of instances, filters
 * them, takes out repeats and counts what is left by class. The classes found by counting
 * determine the fields, so counting has to come first. A filter that names fields can be applied
 * only once the fields are known; the sources are then narrowed and counted again, while the
 * fields stay as they were.
 */
import { filterByText } from "#backend/presentation/expressions/filterInstances.ts";
import { replaceVariables } from "#backend/presentation/expressions/replaceVariables.ts";
import { selectKeys } from "#backend/presentation/hierarchy/selectKeys.ts";
import { selectLevel } from "#backend/presentation/hierarchy/selectLevel.ts";
import { entoSql } from "#backend/presentation/queries/entoSql.ts";
import { followPath, selectRelated } from "#backend/presentation/queries/followPath.ts";
import {
  type ClassCounts,
  countClasses,
  exclude,
  type InstanceSet,
  narrow,
  selectClasses,
} from "#backend/presentation/queries/InstanceSet.ts";
import { type QueriedModel, toFullName, writeClass } from "#backend/presentation/queries/QueriedModel.ts";
import { findRules, type RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import {
  ContentFlags,
  DefaultContentDisplayTypes,
  type DescriptorOverrides,
  type SortDirection,
} from "#common/presentation/DescriptorProps.ts";
import type { KeySetProps } from "#common/presentation/KeySetProps.ts";
import type { ContentSpecification } from "#common/presentation/Ruleset.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { type ContentFields, getContentFields, type RelatedClass } from "./ContentFields.ts";
import type { PropertyField } from "./createFields.ts";
import { findField, selectFields } from "./findField.ts";
import { readMembers, type SetMembers } from "./readMembers.ts";

/** The instances that one specification of a ruleset shows. */
export interface ContentSource {
  readonly set: InstanceSet;
  /**
   * By full class name. A source whose counts are empty is dropped, so the sources of a request
   * have at least one class.
   */
  readonly counts: ClassCounts;
  /** Only for a merged record, which names all its instances. */
  readonly members?: SetMembers;
  readonly specification: ContentSpecification;
}

/** What a request for content is about: which instances, and what is shown of them. */
export interface RequestedContent {
  readonly context: RulesetContext;
  readonly overrides: DescriptorOverrides;
  /** `ContentFlags`. */
  readonly flags: number;
  /** An instance is in one of them alone. */
  readonly sources: readonly ContentSource[];
  /**
   * Counted after all filters, across all sources.
   */
  readonly instanceCount: number;
  /**
   * Already reduced by the selector of the request. `sorting` is looked up before that reduction,
   * so a table can be ordered by a field that it doesn't show.
   */
  readonly fields: ContentFields;
  /** `undefined` sorts by label. */
  readonly sorting: { readonly field: PropertyField; readonly direction: SortDirection } | undefined;
}

/** `undefined` when the ruleset has no rule for content. */
export async function selectContent(
  context: RulesetContext,
  keys: KeySetProps,
  overrides: DescriptorOverrides = {},
): Promise<RequestedContent | undefined> {
  // Rules without any specification count as no rule. Specifications that merely select nothing
  // give a result with no sources instead.
  const specifications = findRules(context, "Content").flatMap((rule) => rule.specifications);
  if (specifications.length === 0) return undefined;
  const { model } = context;
  const { displayType, sorting, fieldsFilterExpression, fieldsSelector } = overrides;
  const isPane = displayType === DefaultContentDisplayTypes.PropertyPane;
  // Flags in the request win over the display type, even when they are 0, which asks for neither
  // labels nor merging.
  const flags =
    overrides.contentFlags ?? (isPane ? ContentFlags.ShowLabels | ContentFlags.MergeRecords : ContentFlags.ShowLabels);

  // `Promise.all` keeps the order of the specifications, and `withoutRepeats` relies on it to
  // decide who keeps an instance.
  const selected = await Promise.all(
    specifications.map(async (specification) => {
      const sets = await selectSpecification(context, specification, keys);
      return Promise.all(
        sets.map(async (set) => ({ specification, set: await filter(context, set, specification, overrides) })),
      );
    }),
  );
  // Repeats are taken out after filtering, so an instance that the filter of the first
  // specification rejects can still be shown by the second.
  let sources = await countSources(context, withoutRepeats(selected.flat()), flags);
  const fields = await findFields(context, sources, flags);
  if (fieldsFilterExpression) {
    // It may name fields that aren't shown.
    const known =
      flags & ContentFlags.NoFields ? await findFields(context, sources, flags ^ ContentFlags.NoFields) : fields;
    // Holds the classes' own fields alone, so the expression can't name a nested field of a
    // related class.
    const byName = new Map(known.properties.map(({ props, properties }) => [props.name, properties]));
    const names = { findField: (name: string) => byName.get(name) };
    // Narrowing can't make the sources overlap, so repeats needn't be taken out again. The old
    // counts and members are replaced by the recount below.
    const filtered = sources.map(async (source) => ({
      ...source,
      set: await filterByText(model, source.set, fieldsFilterExpression, names),
    }));
    sources = await countSources(context, await Promise.all(filtered), flags);
  }
  return {
    context,
    overrides,
    flags,
    sources,
    instanceCount: sources.reduce((sum, source) => sum + countInstances(source), 0),
    fields: selectFields(fields, fieldsSelector),
    sorting: sorting && { field: findField(fields, sorting.field).field, direction: sorting.direction },
  };
}

async function selectSpecification(
  { model }: RulesetContext,
  specification: ContentSpecification,
  keys: KeySetProps,
): Promise<InstanceSet[]> {
  switch (specification.specType) {
    case "ContentInstancesOfSpecificClasses":
      return selectClasses(model, specification.classes);
    case "InstancesOfLevel":
      return selectLevel(model, specification.level);
    case "SelectedNodeInstances":
    case "RelatedInstances": {
      const { onlyFrom } = specification;
      let sets = await selectKeys(model, keys);
      // Restricts the selected instances before the path is followed: for related instances,
      // `onlyFrom` tests where the path starts and not where it leads.
      if (onlyFrom) {
        const condition = model.writeClassTest(entoSql`this.EntoClassId`, onlyFrom);
        sets = sets.map((set) => narrow(set, condition));
      }
      if (specification.specType === "SelectedNodeInstances") return sets;
      // A set from which the path can't be followed gives `undefined` and is left out, while the
      // others still count.
      return sets.flatMap((set) => selectRelated(model, set, specification.path) ?? []);
    }
  }
}

/**
 * Both filters have to hold: first that of the specification, then that of the request, which also
 * passes itself on as the last argument. Variables of the ruleset are put into both.
 */
async function filter(
  { model, variables }: RulesetContext,
  start: InstanceSet,
  { instanceFilter }: ContentSpecification,
  overrides: DescriptorOverrides,
): Promise<InstanceSet> {
  let set = start;
  if (instanceFilter) set = await filterByText(model, set, replaceVariables(instanceFilter, variables));
  const own = overrides.instanceFilter;
  return own ? filterByText(model, set, replaceVariables(own.expression, variables), own) : set;
}

type UncountedSource = Omit<ContentSource, "counts">;

/** An instance that several specifications give belongs to the first of them. */
function withoutRepeats(sources: readonly UncountedSource[]): UncountedSource[] {
  // Sets with different roots are never compared. Of three sources with one root, the first stays
  // whole, the second loses the first, and the third loses both.
  return sources.map((source, index) => {
    const before = sources.slice(0, index).filter(({ set }) => set.root.idx === source.set.root.idx);
    return { ...source, set: before.reduce((set, other) => exclude(set, other.set.condition), source.set) };
  });
}

async function countSources(
  { model }: RulesetContext,
  sources: readonly UncountedSource[],
  flags: number,
): Promise<ContentSource[]> {
  const counted = sources.map(async (source) => {
    if ((flags & ContentFlags.MergeRecords) === 0) return { ...source, counts: await countClasses(model, source.set) };
    // A merged record needs the ids of its instances anyway, so the counts are taken from them and
    // no counting query is run.
    const members = await readMembers(model, source.set);
    const counts = Array.from(members.ids, ([name, ids]) => [name, CompressedId64Set.count(ids)] as const);
    return { ...source, members, counts: new Map(counts) };
  });
  return (await Promise.all(counted)).filter(({ counts }) => counts.size > 0);
}

export function countInstances({ counts }: Pick<ContentSource, "counts">): number {
  return [...counts.values()].reduce((sum, count) => sum + count, 0);
}

/** Above this number of instances in one record, related values aren't merged: nearly all would differ. */
const maxMergedWithRelated = 1000;

async function findFields(
  { model }: RulesetContext,
  sources: readonly ContentSource[],
  flags: number,
): Promise<ContentFields> {
  // Made unique and sorted because the names become part of the key under which the fields are
  // remembered; the order in which sources finish or are listed must not matter.
  const classNames = [...new Set(sources.flatMap(({ counts }) => [...counts.keys()]))].sort();
  const hasFields = (flags & ContentFlags.NoFields) === 0;
  const isMerged = (flags & ContentFlags.MergeRecords) !== 0;
  const count = sources.reduce((sum, source) => sum + countInstances(source), 0);
  // A merged record of 1000 instances still has its related values, one of 1001 doesn't. Unmerged
  // rows keep them at any number.
  const hasRelated = hasFields && !(isMerged && count > maxMergedWithRelated);
  const related = hasRelated ? await Promise.all(sources.map((source) => findRelatedClasses(model, source))) : [];
  // Several specifications may lead to the same instances.
  const unique = new Map(related.flat().map((entry) => [JSON.stringify(entry), entry]));
  return getContentFields(model, classNames, [...unique.values()], { hasFields, isMerged });
}

/** The classes of the instances that the related properties of a source lead to. */
async function findRelatedClasses(
  model: QueriedModel,
  { set, specification: { relatedProperties = [] } }: ContentSource,
): Promise<RelatedClass[]> {
  const classes = relatedProperties.map(async (specification) => {
    const end = followPath(model, set, specification.path);
    if (!end) return [];
    // Asks for the classes of the instances that are really there, which may be more special than
    // the end of the path. Ordering them keeps the key of the remembered fields the same from one
    // request to the next.
    const rows = await model.query<[className: string]>(entoSql`SELECT DISTINCT target.EntoClassId
      FROM (${end.pairs}) pair JOIN ${writeClass(end.targetClass)} target ON target.EntoInstanceId=pair.id ORDER BY 1`);
    return rows.map(([className]) => ({ specification, className: toFullName(className) }));
  });
  return (await Promise.all(classes)).flat();
}
