/** The client of the previous generation and what it left on the machine. Nothing is removed yet. */
export function cleanupLegacyMacClient(): void {}

export async function checkLegacyWindowsClient(): Promise<void> {}
