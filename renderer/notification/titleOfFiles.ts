import { translate } from '../foundation/i18n/i18n';

/** Names one of the files, and says how many there are. */
export function titleOfFiles(fileName: string, count: number): string {
  if (!fileName) return translate('共 {{count}} 个文件', { count });
  return count > 1 ? translate('{{fileName}} 等 {{count}} 个文件', { fileName, count }) : fileName;
}
