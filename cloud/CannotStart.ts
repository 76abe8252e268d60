/** What a person has to do before the cloud can start; shown in one line, without a stack trace. */
export class CannotStart extends Error {}
