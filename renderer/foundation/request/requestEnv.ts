/** Where the service's own test environments are to be reached, for developers. Empty texts mean the usual one. */
export interface RequestEnv {
  /** Travels as a cookie. */
  envName: string;
  /** Travels in the header of each command. */
  envId: string;
}

const routing: RequestEnv = { envName: '', envId: '' };

export const getRequestEnv = (): Readonly<RequestEnv> => routing;

export function setRequestEnv(changes: Partial<RequestEnv>): void {
  Object.assign(routing, changes);
}
