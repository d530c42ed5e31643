/*
 * Loads the subjects and models of the tree once and answers questions about their places from
 * memory. load reads both along with the counts, links the rows into records and only then calls
 * the constructor, so an instance is complete and its methods need no waiting. Some methods walk
 * down from subjects to what stands below them. Others build paths of keys from the top of the
 * tree to an instance; those for models, categories and elements call one another, because a model
 * can itself detail an element.
 */
import { Varnix } from "#common/element/Varnix.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { ContentCounts, ElementPlace } from "#features/panels/visibility/ContentCounts.ts";
import { collect } from "#features/presentation/access/collect.ts";
import type { EntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { genericExecuteQuery } from "#features/presentation/access/genericExecuteQuery.ts";
import { type ModelsTreeHierarchyConfig, modelsTreeClasses } from "./ModelsTreeHierarchyConfig.ts";

interface SubjectInfo {
  readonly parentSubject: Id64String | undefined;
  /** Whether its children stand in its place. */
  readonly hideInHierarchy: boolean;
  readonly childSubjects: Id64String[];
  readonly childModels: Set<Id64String>;
}

export interface ModelsTreeIdsCacheProps {
  readonly queryExecutor: EntoSqlQueryExecutor;
  readonly hierarchyConfig: ModelsTreeHierarchyConfig;
  /** Is awaited together with what the cache reads itself. */
  readonly counts: ContentCounts | Promise<ContentCounts>;
}

type KeyPath = readonly VarnixInstanceKey[];

/** Knows which subjects and models of a connection lie where in the tree, without asking the backend again. */
export class ModelsTreeIdsCache {
  readonly counts: ContentCounts;
  private readonly subjects: ReadonlyMap<Id64String, SubjectInfo>;
  private readonly hideRootSubject: boolean;

  private constructor(counts: ContentCounts, subjects: ReadonlyMap<Id64String, SubjectInfo>, hideRootSubject: boolean) {
    this.counts = counts;
    this.subjects = subjects;
    this.hideRootSubject = hideRootSubject;
  }

  static async load(props: ModelsTreeIdsCacheProps): Promise<ModelsTreeIdsCache> {
    const { queryExecutor, hierarchyConfig } = props;
    const { hideRootSubject, showEmptyModels } = hierarchyConfig;
    const read = <Row>(entosql: string) =>
      collect(
        genericExecuteQuery({
          queryExecutor,
          query: { entosql },
          config: { rowFormat: "Indexes", limit: "unbounded" },
          // The rows aren't checked, so the order of the columns in each query must match its
          // tuple type.
          parseQueryRow: (row: object) => row as Row,
        }),
      );
    const [counts, subjectRows, modelRows] = await Promise.all([
      props.counts,
      read<SubjectRow>(subjectsQuery),
      read<[id: Id64String, parent: Id64String]>(modelsQuery),
    ]);
    // Models without counted elements are dropped unless the config wants them. The links below
    // are made from this map only, so a dropped model hangs below no subject.
    const models = new Map(modelRows.filter(([id]) => showEmptyModels || counts.counts.has(id)));
    const subjects = new Map<Id64String, SubjectInfo>();
    for (const [id, parentSubject, , isHidden] of subjectRows)
      subjects.set(id, {
        parentSubject: parentSubject ?? undefined,
        hideInHierarchy: isHidden === 1,
        childSubjects: [],
        childModels: new Set(),
      });
    // A second pass, since a child's row can come before its parent's. A model can hang below two
    // subjects, through the parent of its partition and through a targetPartition; childModels is
    // a set because both may lead to the same subject.
    for (const [id, parent, targetPartition] of subjectRows) {
      if (parent !== null) subjects.get(parent)?.childSubjects.push(id);
      if (targetPartition !== null && models.has(targetPartition)) subjects.get(id)?.childModels.add(targetPartition);
    }
    for (const [id, parent] of models) subjects.get(parent)?.childModels.add(id);
    return new ModelsTreeIdsCache(counts, subjects, hideRootSubject);
  }

  /** The subjects with models somewhere below them. */
  getParentSubjectIds(): Set<Id64String> {
    const ids = new Set<Id64String>();
    for (const [subject, { childModels }] of this.subjects) {
      let id: Id64String | undefined = childModels.size > 0 ? subject : undefined;
      // The climb stops at a subject that is already in the set, as its ancestors are in it too.
      // With A above B above C and a model in C, it adds C, B and A; a sibling of C with a model
      // then adds just itself.
      for (; id !== undefined && !ids.has(id); id = this.subjects.get(id)?.parentSubject) ids.add(id);
    }
    return ids;
  }

  /** Whether a subject has a node: those without models have none. */
  isShownSubject(id: Id64String): boolean {
    return (
      !this.subjects.get(id)?.hideInHierarchy && (id === Varnix.rootSubjectId || this.getParentSubjectIds().has(id))
    );
  }

  /** The subjects that are shown right below some others. */
  getChildSubjectIds(parents: readonly Id64String[]): Id64String[] {
    // A hidden subject gives way to its children, at any depth: with A hidden above B and C, the
    // result has B and C in place of A.
    return this.getChildSubjects(parents).flatMap((id) =>
      this.subjects.get(id)?.hideInHierarchy ? this.getChildSubjectIds([id]) : [id],
    );
  }

  /** The models that are shown right below some subjects. */
  getChildSubjectModelIds(parents: readonly Id64String[]): Id64String[] {
    // Hidden children have no node to hold their models, so these move up to the parent. The
    // recursion does the same for hidden subjects further down, and the set drops models that are
    // reached twice.
    const hidden = this.getChildSubjects(parents).filter((id) => this.subjects.get(id)?.hideInHierarchy);
    const own = parents.flatMap((id) => [...(this.subjects.get(id)?.childModels ?? [])]);
    return [...new Set(hidden.length > 0 ? [...own, ...this.getChildSubjectModelIds(hidden)] : own)];
  }

  /** All models below some subjects. */
  getSubjectModelIds(subjects: readonly Id64String[]): Id64String[] {
    const models = new Set<Id64String>();
    // A stack of the subjects still to visit, hidden or not, so models at all depths are found.
    for (const rest = [...subjects]; rest.length > 0; ) {
      const subject = this.subjects.get(rest.pop() ?? "");
      for (const model of subject?.childModels ?? []) models.add(model);
      rest.push(...(subject?.childSubjects ?? []));
    }
    return [...models];
  }

  // The ways through the tree. There are none to what isn't in it.

  createSubjectInstanceKeysPath(subject: Id64String): KeyPath {
    const path: VarnixInstanceKey[] = [];
    let id: Id64String | undefined = subject;
    // Climbs from the subject towards the root, which is why the list is turned round at the end.
    // Hidden subjects are stepped over, since they have no node, and a hidden root ends the climb.
    while (id !== undefined && !(this.hideRootSubject && id === Varnix.rootSubjectId)) {
      const info = this.subjects.get(id);
      if (!info?.hideInHierarchy) path.push({ className: modelsTreeClasses.subject, id });
      id = info?.parentSubject;
    }
    return path.reverse();
  }

  createModelInstanceKeyPaths(model: Id64String): KeyPath[] {
    const key = { className: modelsTreeClasses.model, id: model };
    const paths: KeyPath[] = [];
    for (const [subject, { childModels }] of this.subjects)
      if (childModels.has(model)) paths.push([...this.createSubjectInstanceKeysPath(subject), key]);
    // A model has the id of the element that it details, so the same id leads on to the paths of
    // that element.
    if (this.counts.isModeled(model))
      paths.push(...this.createElementInstanceKeyPaths(model).map((path) => [...path, key]));
    return paths;
  }

  createCategoryInstanceKeyPaths(category: Id64String, models: readonly Id64String[]): KeyPath[] {
    const key = { className: modelsTreeClasses.category, id: category };
    return models.flatMap((model) => this.createModelInstanceKeyPaths(model)).map((path) => [...path, key]);
  }

  /** The place of the element must be known. */
  createElementInstanceKeyPaths(element: Id64String): KeyPath[] {
    const elements: VarnixInstanceKey[] = [];
    let topmost: ElementPlace | undefined;
    // Climbs to the element without a parent. Only that one's category and model count for the
    // path, because parts stand below their parents: with P above Q, the path ends in category, P,
    // Q. If a place on the way up isn't known, there is no path.
    for (let id: Id64String | undefined = element; id !== undefined; id = topmost?.parent) {
      elements.unshift({ className: modelsTreeClasses.element, id });
      topmost = this.counts.getPlace(id);
    }
    if (!topmost) return [];
    return this.createCategoryInstanceKeyPaths(topmost.category, [topmost.model]).map((path) => [...path, ...elements]);
  }

  private getChildSubjects(parents: readonly Id64String[]): Id64String[] {
    return parents.flatMap((id) => this.subjects.get(id)?.childSubjects ?? []);
  }
}

/**
 * The columns of subjectsQuery in their order; isHidden is 1 or 0.
 */
type SubjectRow = [id: Id64String, parent: Id64String | null, targetPartition: Id64String | null, isHidden: number];

/** Damaged properties of one subject mustn't keep the others from being listed. */
const subjectProperties = "iif(json_valid(s.JsonProperties), s.JsonProperties, NULL)";

const subjectsQuery = `SELECT s.EntoInstanceId, s.Parent.Id,
    HexToId(json_extract(${subjectProperties}, '$.Subject.Model.TargetPartition')) AS TargetPartition,
    CASE WHEN json_extract(${subjectProperties}, '$.Subject.Job.Bridge') IS NOT NULL
      OR json_extract(${subjectProperties}, '$.Subject.Model.Type') = 'Hierarchy' THEN 1 ELSE 0 END
  FROM FundoCore.Subject s`;

/**
 * The id of the partition serves as the id of its model, which is how load looks it up in the
 * counts. IS NOT TRUE keeps models whose IsPrivate is null.
 */
const modelsQuery = `SELECT p.EntoInstanceId, p.Parent.Id
  FROM FundoCore.InformationPartitionElement p JOIN FundoCore.GeometricModel3d m ON m.ModeledElement.Id = p.EntoInstanceId
  WHERE m.IsPrivate IS NOT TRUE`;
