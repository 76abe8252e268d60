const storageFull =
  /空间不足|容量不足|no.?space|space.?full|storage.?full|insufficient storage|not enough storage|storage is full/i;

/** Whether a failure's text says that there is no space left. */
export const isStorageFullError = (text: string | null | undefined): boolean => storageFull.test(text ?? '');
