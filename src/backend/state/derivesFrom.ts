interface ClassLike {
  readonly prototype: object;
}

/** Whether a class is another one or derives from it. */
export function derivesFrom({ prototype }: ClassLike, base: ClassLike): boolean {
  return prototype === base.prototype || Object.prototype.isPrototypeOf.call(base.prototype, prototype);
}
