/** A step from one class to a related one, by names. */
export interface RelationshipStepProps {
  readonly sourceClassName: string;
  readonly targetClassName: string;
  readonly relationshipName: string;
  readonly isForwardRelationship: boolean;
}

/** Related instances whose properties an expression reads under an alias. */
export interface RelatedInstanceProps {
  readonly pathFromSelectToPropertyClass: readonly RelationshipStepProps[];
  readonly alias: string;
}

/** Says which instances of a content or a level are wanted. */
export interface InstanceFilterDefinition {
  /** `this.Property` reads the instance itself, `alias.Property` a related one. See `Expression` in `Ruleset.ts`. */
  readonly expression: string;
  /** Empty when only classes are filtered. */
  readonly selectClassName: string;
  readonly relatedInstances?: readonly RelatedInstanceProps[];
}
