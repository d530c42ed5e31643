import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { SchemaItemKey } from "#schema/SchemaItemKey.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";

/** One class with what it derives from. */
interface HierarchyNode {
  key: SchemaItemKey;
  baseClass?: HierarchyNode;
  readonly mixins: HierarchyNode[];
  /** Whether another class has ever derived from it; a class without any cannot close a cycle. */
  hasDerived: boolean;
}

/**
 * Which class derives from which, for all schemas of a context, without loading any of them.
 * Classes are told apart by the name and version of their schema and by their own name, whatever the case: two versions
 * of a schema may derive a class from different ones.
 */
export class EntoClassHierarchy {
  /** Grows with every change that can alter what a class inherits; what was derived from an older state is stale. */
  revision = 0;
  private readonly nodes = new Map<string, HierarchyNode>();
  /** Keyed by name alone, for keys that were made without knowing the version. */
  private readonly latestNodes = new Map<string, HierarchyNode>();

  /**
   * Records that a class derives from another, or from a mixin. A class has one base class: a new one replaces it.
   * Refuses a class that would come to derive from itself.
   */
  addBaseClass(classKey: SchemaItemKey, baseKey: SchemaItemKey, isMixin = false): void {
    const node = this.nodeOf(classKey);
    const base = this.nodeOf(baseKey);
    if (node === base || (node.hasDerived && collectAncestors(base, new Set()).has(node)))
      throw new EntoSchemaError(
        EntoSchemaStatus.InvalidEntoJson,
        `The class ${classKey.fullName} cannot derive from ${baseKey.fullName}, which derives from ${classKey.fullName} itself.`,
      );
    base.hasDerived = true;
    if (!isMixin) node.baseClass = base;
    else if (!node.mixins.includes(base)) node.mixins.push(base);
    this.revision++;
  }

  /** Forgets that a class derives from another, base class or mixin. */
  removeBaseClass(classKey: SchemaItemKey, baseKey: SchemaItemKey): void {
    const node = this.findNode(classKey);
    const base = this.findNode(baseKey);
    if (node === undefined || base === undefined) return;
    if (node.baseClass === base) node.baseClass = undefined;
    const index = node.mixins.indexOf(base);
    if (index >= 0) node.mixins.splice(index, 1);
    this.revision++;
  }

  /** Forgets what the classes of a schema derive from, when the schema leaves the context. */
  removeSchema(schemaKey: SchemaKey): void {
    for (const node of this.nodes.values()) {
      const { schemaKey: nodeSchema } = node.key;
      if (!nodeSchema.compareByName(schemaKey) || nodeSchema.version.compare(schemaKey.version) !== 0) continue;
      node.baseClass = undefined;
      node.mixins.length = 0;
    }
    this.revision++;
  }

  /**
   * All that a class derives from, in the order in which it overrides: the base class and its ancestors,
   * then each mixin with its own.
   */
  getBaseClassKeys(classKey: SchemaItemKey): SchemaItemKey[] {
    const node = this.findNode(classKey);
    if (node === undefined) return [];
    return Array.from(collectAncestors(node, new Set()), (ancestor) => ancestor.key);
  }

  private findNode(key: SchemaItemKey): HierarchyNode | undefined {
    return this.nodes.get(versionedIdentity(key)) ?? this.latestNodes.get(key.identity);
  }

  private nodeOf(key: SchemaItemKey): HierarchyNode {
    const identity = versionedIdentity(key);
    let node = this.nodes.get(identity);
    if (node === undefined) {
      node = { key, mixins: [], hasDerived: false };
      this.nodes.set(identity, node);
      this.latestNodes.set(key.identity, node);
    }
    return node;
  }
}

function collectAncestors(node: HierarchyNode, found: Set<HierarchyNode>): Set<HierarchyNode> {
  // The base class line is walked in a loop, so that a long one does not exhaust the stack.
  const line: HierarchyNode[] = [];
  for (let at: HierarchyNode | undefined = node; at !== undefined; at = at.baseClass) {
    if (at !== node) {
      if (found.has(at)) break;
      found.add(at);
    }
    line.push(at);
  }
  for (const at of line.reverse())
    for (const mixin of at.mixins) {
      if (found.has(mixin)) continue;
      found.add(mixin);
      collectAncestors(mixin, found);
    }
  return found;
}

function versionedIdentity({ identity, schemaKey }: SchemaItemKey): string {
  return `${identity} ${schemaKey.version}`;
}
