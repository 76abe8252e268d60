/** The English texts of the messages that the server table gives. */
export const serverTexts: Record<string, string> = {};
