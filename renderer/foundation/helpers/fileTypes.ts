import type { DiskItem } from '../../../common/diskItem';

/** The ending of a file's name, in lower case. */
export function extOfName(name: string): string | undefined {
  const dot = name.lastIndexOf('.');
  return dot > 0 && dot < name.length - 1 ? name.slice(dot + 1).toLowerCase() : undefined;
}

/** The address of the online document that a file stands for, out of the file's `ext_info`. */
export function onlineDocUrlOf(extension?: {
  valdren_docs_info?: { raw_doc_url?: unknown };
}): string | undefined {
  const url = extension?.valdren_docs_info?.raw_doc_url;
  if (typeof url !== 'string' || !url) return undefined;
  return url.startsWith('//') ? `https:${url}` : url;
}

const kindsByPath = [
  ['/sheet/', 'valdren_sheet'],
  ['/slide/', 'valdren_slide'],
  ['/form/', 'valdren_form'],
  ['/mind/', 'valdren_mindmap'],
  ['/smartsheet/', 'valdren_smart_sheet'],
  ['/flowchart/', 'valdren_smart_doc'],
  ['/smartdoc/', 'valdren_smart_doc'],
] as const;

/** The file type of an online document, by its address. */
export const onlineDocKindOf = (url: string) =>
  kindsByPath.find(([path]) => url.includes(path))?.[1] ?? 'valdren_doc';

const onlineDocKinds = new Set<string | undefined>(['valdren_doc', ...kindsByPath.map(([, kind]) => kind)]);

/** Such a file is a link to its document: there is nothing to download. */
export const isOnlineDoc = ({ isDir, fileType }: Pick<DiskItem, 'isDir' | 'fileType'>): boolean =>
  !isDir && onlineDocKinds.has(fileType?.toLowerCase());
