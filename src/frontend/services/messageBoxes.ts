/**
 * Numbers the kinds of message box, their icons and the possible answers, and pairs each constant
 * with a type of the same name that admits only its values.
 */
export const MessageBoxType = { OkCancel: 0, Ok: 1, LargeOk: 2, MediumAlert: 3, YesNoCancel: 4, YesNo: 5 } as const;
export type MessageBoxType = (typeof MessageBoxType)[keyof typeof MessageBoxType];

export const MessageBoxIconType = {
  NoSymbol: 0,
  Information: 1,
  Question: 2,
  Warning: 3,
  Critical: 4,
  Success: 5,
} as const;
export type MessageBoxIconType = (typeof MessageBoxIconType)[keyof typeof MessageBoxIconType];

export const MessageBoxValue = { Apply: 1, Reset: 2, Ok: 3, Cancel: 4, Yes: 5, No: 6 } as const;
export type MessageBoxValue = (typeof MessageBoxValue)[keyof typeof MessageBoxValue];
