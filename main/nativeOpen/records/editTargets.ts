import type { EditTarget, NativeOpenTarget, PlacedItem } from '../../../common/nativeOpen';

const isCleanText = (value: unknown): value is string => typeof value === 'string' && !value.includes('\0');

/** Names a cloud file and its place. Its file name has rules of its own. */
export function isNativeEditTarget(value: unknown): value is EditTarget {
  const { fileId, pdirKey, ppdirKey } = Object(value);
  return isCleanText(fileId) && fileId.trim() !== '' && isCleanText(pdirKey) && isCleanText(ppdirKey);
}

type OpenedTarget = EditTarget & Pick<NativeOpenTarget, 'source'>;

/** Not every caller knows the folder above and the source. */
export const sameOpenTarget = (a: OpenedTarget, b: OpenedTarget): boolean =>
  a.fileId === b.fileId &&
  a.fileName === b.fileName &&
  a.pdirKey === b.pdirKey &&
  (!a.ppdirKey || !b.ppdirKey || a.ppdirKey === b.ppdirKey) &&
  (!a.source || !b.source || a.source === b.source);

/** Where the file is after one of these was renamed or moved, if that concerns it. */
export function placedTarget(target: EditTarget, items: readonly PlacedItem[]): EditTarget | undefined {
  const { fileId, pdirKey, ppdirKey } = target;
  for (const { key, name, isDir, parentKey } of items) {
    if (isDir && key === pdirKey) return { ...editTargetOf(target), ppdirKey: parentKey };
    if (!isDir && key === fileId)
      return { fileId, fileName: name, pdirKey: parentKey, ppdirKey: parentKey === pdirKey ? ppdirKey : '' };
  }
  return undefined;
}

export const editTargetOf = ({ fileId, fileName, pdirKey, ppdirKey }: EditTarget): EditTarget => ({
  fileId,
  fileName,
  pdirKey,
  ppdirKey,
});
