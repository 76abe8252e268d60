/** The folder isn't there, or not any more. */
export const goneFolderCodes: readonly number[] = [1019, 1119, 1120, 210104];
