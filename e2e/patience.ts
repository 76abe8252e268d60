/** In ms: how long tests wait for one thing. A busy machine takes its time, and only what never comes costs so much. */
export const patience = 120_000;
