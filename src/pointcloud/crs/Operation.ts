/*
 * Converts a point between two coordinate systems, either through one method or by running a list
 * of steps one after the other. The systems are held by code and looked up in the registry on
 * first use, unless setCRSs has handed them over before. The first forward or reverse prepares the
 * method, which may read both systems through the operation it is given. Operations can also be
 * compared by content, and the one of the highest version be picked from a list by the number in
 * its name.
 */
import { AList } from "#pointcloud/base/AList.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CRS } from "./CRS.ts";
import type { OperationMethod } from "./OperationMethod.ts";
import { Registry } from "./Registry.ts";

const OperationType = { CONCATENATED: 1, CONVERSION: 2, TRANSFORMATION: 3 } as const;
export type OperationType = (typeof OperationType)[keyof typeof OperationType];

/** A way from one coordinate system to another: by a method, or by several operations one after the other. */
export class Operation {
  static readonly CONCATENATED = OperationType.CONCATENATED;
  static readonly CONVERSION = OperationType.CONVERSION;
  static readonly TRANSFORMATION = OperationType.TRANSFORMATION;

  readonly code: number;
  readonly type: OperationType;
  readonly sourceCRScode: number;
  readonly targetCRScode: number;
  readonly areaOfUse: number;
  readonly method: OperationMethod | undefined;
  /** The steps of a concatenated operation, in order. Added by the code that creates it. */
  readonly steps = new AList<Operation>();
  private readonly name: string;
  private sourceCRS: CRS | undefined;
  private targetCRS: CRS | undefined;
  private isInitialised = false;

  constructor(
    code: number,
    name: string,
    type: OperationType,
    sourceCRScode: number,
    targetCRScode: number,
    areaOfUse: number,
    method?: OperationMethod,
  ) {
    this.code = code;
    this.name = name;
    this.type = type;
    this.sourceCRScode = sourceCRScode;
    this.targetCRScode = targetCRScode;
    this.areaOfUse = areaOfUse;
    this.method = method;
  }

  getName(): string {
    return this.name;
  }

  /** Hands over systems that the registry doesn't have. */
  setCRSs(source: CRS | undefined, target: CRS | undefined): void {
    // Call this before the first conversion, as preparing the method may already read the systems.
    // A side given as undefined is looked up by its code when it is next asked for.
    this.sourceCRS = source;
    this.targetCRS = target;
  }

  getSourceCRS(): CRS {
    // The registry throws for an unknown code, so a missing system shows up here at first use and
    // not in the constructor.
    this.sourceCRS ??= Registry.getCRS(this.sourceCRScode);
    return this.sourceCRS;
  }

  getTargetCRS(): CRS {
    this.targetCRS ??= Registry.getCRS(this.targetCRScode);
    return this.targetCRS;
  }

  initialise(): void {
    if (this.isInitialised) return;
    this.method?.initialise(this);
    // Set last, so that a method that throws while it prepares is tried again at the next call.
    this.isInitialised = true;
  }

  forward(source: Coordinate, target: Coordinate): void {
    this.initialise();
    if (this.type !== OperationType.CONCATENATED) {
      this.getMethod().forward(this.getSourceCRS(), source, this.getTargetCRS(), target);
      return;
    }
    // The first step reads the source; the later ones read and write the target in place. Methods
    // must therefore read their input before they write the result. Without steps the target stays
    // untouched.
    let previous = source;
    for (const step of this.steps) {
      step.forward(previous, target);
      previous = target;
    }
  }

  /** Computes the source from the target. */
  reverse(source: Coordinate, target: Coordinate): void {
    this.initialise();
    if (this.type !== OperationType.CONCATENATED) {
      this.getMethod().reverse(this.getSourceCRS(), source, this.getTargetCRS(), target);
      return;
    }
    let previous = target;
    // With steps A and B, B first computes the source from the target, then A works on the source
    // in place. The steps are turned round in a copy, so their own order is kept.
    for (const step of this.steps.toArray().toReversed()) {
      step.reverse(source, previous);
      previous = source;
    }
  }

  private getMethod(): OperationMethod {
    // Only operations that aren't concatenated get here; those need a method as soon as they
    // convert.
    ASystem.assert0(this.method !== undefined, `Operation "${this.name}" has no method`);
    return this.method;
  }

  isCompatible(other: Operation): boolean {
    // Code 0 means that there is none, as in the operations made from well-known text. Two zeros
    // prove nothing, so the contents decide.
    if (this.code === other.code && this.code !== 0) return true;
    if (this.type !== other.type) return false;
    if (this.sourceCRScode !== other.sourceCRScode || this.targetCRScode !== other.targetCRScode) return false;
    const hasSameMethod = this.method ? !!other.method && this.method.isCompatible(other.method) : !other.method;
    return hasSameMethod && Operation.areCompatibleOperations(this.steps, other.steps);
  }

  static areCompatibleOperations(list1: AList<Operation> | undefined, list2: AList<Operation> | undefined): boolean {
    // Two missing lists match, but a missing one doesn't match an empty one.
    if (!list1 || !list2) return list1 === list2;
    if (list1.size() !== list2.size()) return false;
    // Steps are compared pairwise, so the same steps in another order don't match.
    return list1.toArray().every((operation, index) => operation.isCompatible(list2.get(index)));
  }

  /** Reads the number in the last brackets of a name, as in "ED50 to WGS 84 (14)"; 0 without one. */
  static getTransformationVersion(name: string): number {
    const [low, high] = [name.lastIndexOf("("), name.lastIndexOf(")")];
    // For "ED50 to WGS 84 (14)" the brackets are at 15 and 18, and the text between them is "14".
    // Text that isn't a whole number gives 0.
    const text = low >= 0 && high > low ? name.slice(low + 1, high).trim() : "";
    return /^[+-]?\d+$/.test(text) ? Number(text) : 0;
  }

  /** Returns the first one of the greatest version. */
  static getLatestTransformation(list: AList<Operation> | undefined): Operation | undefined {
    let latest: Operation | undefined;
    // Starts below any number, so that an operation without a version, which counts as 0, can
    // still be chosen.
    let version = -Infinity;
    for (const operation of list ?? []) {
      const own = Operation.getTransformationVersion(operation.getName());
      // Equal versions are passed over, which keeps the first: of 0, 3 and 3 the second entry
      // wins.
      if (own <= version) continue;
      latest = operation;
      version = own;
    }
    return latest;
  }
}
