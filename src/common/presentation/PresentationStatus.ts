/** Why a presentation request failed. */
export const PresentationStatus = {
  /** A general failure; the message says what is wrong. */
  Error: 0x28001,
  /** A level of a tree has more nodes than the request allows. */
  ResultSetTooLarge: 0x28002,
} as const;
export type PresentationStatus = (typeof PresentationStatus)[keyof typeof PresentationStatus];
