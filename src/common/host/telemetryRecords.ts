/** An event of the product. */
export interface TelemetryEvent {
  /** Begins with "DaxelLumaro.". */
  readonly eventName: string;
  readonly additionalProperties: object;
}

/** Something that people do with the product. */
export interface AnalyticsEvent {
  readonly event_name: string;
  readonly [property: string]: unknown;
}
