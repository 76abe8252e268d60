/** The client of the previous generation and what it left on the machine. */
export function cleanupLegacyMacClient(): void {}

export async function checkLegacyWindowsClient(): Promise<void> {}
