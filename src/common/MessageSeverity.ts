/** How grave a message is. */
export const MessageSeverity = {
  None: 0,
  Information: 1,
  Question: 2,
  Warning: 3,
  Error: 4,
  Fatal: 5,
  Success: 6,
} as const;
export type MessageSeverity = (typeof MessageSeverity)[keyof typeof MessageSeverity];
