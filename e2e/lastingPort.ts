/** For a server that goes and comes back: the system gives out no port as low, so nobody else gets it meanwhile. */
export const lastingPort = 20_000 + (process.pid % 10_000);
