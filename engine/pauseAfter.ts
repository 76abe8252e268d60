/** How long to wait before a request is sent again, after so many in vain. */
export const pauseAfter = (losses: number): number => Math.min(500 * 2 ** losses, 10_000);
