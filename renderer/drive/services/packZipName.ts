import { translate } from '../../foundation/i18n/i18n';

const longestName = 28;

/** What a download of several items is called: after the first of them. */
export function packZipName(items: readonly { name: string }[]): string {
  const [first] = items;
  if (!first) return '';
  const dot = first.name.lastIndexOf('.');
  const stem = dot > 0 ? first.name.slice(0, dot) : first.name;
  // Half an emoji can't be encoded.
  const name = [...stem].slice(0, longestName).join('');
  return items.length > 1 ? translate('{{name}}等{{count}}个文件', { name, count: items.length }) : name;
}
