import type { DiskItem } from '../../../common/diskItem';
import { extOfName } from '../../foundation/helpers/fileTypes';
import { translateRuntimeText } from '../../foundation/i18n/i18n';
import type { UiText } from '../../foundation/i18n/uiTexts';

interface KindEntry {
  label: UiText | 'OFD';
  /** The tab of the file pages that shows such files of a folder, or the sub-tab below "文档". */
  tab?: 'image' | 'video' | 'music' | 'other';
  docTab?: 'word' | 'excel' | 'ppt' | 'pdf' | 'valdrenDoc' | 'valdrenSheet';
  /** The name endings, or the type of an online document. */
  exts?: string[];
}

const kinds = {
  folder: { label: '文件夹' },
  'folder-inbox': { label: '收集文件夹' },
  'folder-yelk': { label: 'Yelk文件' },
  'folder-shared': { label: '共享文件夹' },
  'online-doc': { label: '在线文档', docTab: 'valdrenDoc', exts: ['valdren_doc'] },
  'online-sheet': { label: '在线表格', docTab: 'valdrenSheet', exts: ['valdren_sheet'] },
  'online-slide': { label: '在线幻灯片', docTab: 'ppt', exts: ['valdren_slide'] },
  'online-pdf': { label: '在线PDF' },
  'online-form': { label: '在线收集表', docTab: 'valdrenDoc', exts: ['valdren_form'] },
  'online-mindmap': { label: '在线思维导图', docTab: 'valdrenDoc', exts: ['valdren_mindmap'] },
  'online-smart-doc': { label: '在线智能文档', docTab: 'valdrenDoc', exts: ['valdren_smart_doc'] },
  'online-smart-sheet': {
    label: '在线智能表格',
    docTab: 'valdrenSheet',
    exts: ['valdren_smart_sheet'],
  },
  image: {
    label: '图片(类型)',
    tab: 'image',
    exts: ['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp', 'svg', 'heic', 'tiff'],
  },
  video: {
    label: '视频(类型)',
    tab: 'video',
    exts: ['mp4', 'mov', 'mkv', 'avi', 'flv', 'wmv', 'webm', 'm4v'],
  },
  audio: { label: '语音', tab: 'music' },
  music: { label: '音乐', tab: 'music', exts: ['mp3', 'wav', 'flac', 'aac', 'ogg', 'wma', 'm4a'] },
  document: { label: '文档(类型)', docTab: 'word', exts: ['doc', 'docx', 'rtf'] },
  pdf: { label: '文档(类型)', docTab: 'pdf', exts: ['pdf'] },
  spreadsheet: { label: '表格(类型)', docTab: 'excel', exts: ['xls', 'xlsx', 'csv'] },
  presentation: { label: '演示', docTab: 'ppt', exts: ['ppt', 'pptx'] },
  font: { label: '字体', tab: 'other', exts: ['ttf', 'otf', 'woff', 'woff2'] },
  txt: { label: '文本', tab: 'other', exts: ['txt', 'log'] },
  html: {
    label: '网页',
    tab: 'other',
    exts: 'html htm ts tsx js jsx py go rs json yaml yml java c cpp h hpp'.split(' '),
  },
  link: { label: '链接', tab: 'other', exts: ['url', 'webloc', 'lnk'] },
  ofd: { label: 'OFD', tab: 'other', exts: ['ofd'] },
  note: { label: '笔记(类型)', tab: 'other' },
  apk: { label: '安装包', tab: 'other', exts: ['apk'] },
  ipa: { label: '安装包', tab: 'other', exts: ['ipa'] },
  numbers: { label: '表格(类型)', tab: 'other', exts: ['numbers'] },
  pages: { label: '文档(类型)', tab: 'other', exts: ['pages'] },
  markdown: { label: '文档(类型)', tab: 'other', exts: ['md', 'markdown'] },
  keynote: { label: '演示', tab: 'other', exts: ['key'] },
  sketch: { label: '设计', tab: 'other', exts: ['sketch'] },
  flash: { label: '动画', tab: 'other', exts: ['swf', 'fla'] },
  xmind: { label: '思维导图', tab: 'other', exts: ['xmind'] },
  ps: { label: '设计', tab: 'other', exts: ['psd'] },
  ai: { label: '设计', tab: 'other', exts: ['ai', 'eps'] },
  zip: { label: '压缩包', tab: 'other', exts: ['zip', '7z', 'tar', 'gz'] },
  rar: { label: '压缩包', tab: 'other', exts: ['rar'] },
  unknown: { label: '其他', tab: 'other' },
  'multi-doc': { label: '多文件' },
  archive: { label: '压缩包' },
  code: { label: '代码' },
} satisfies Record<string, KindEntry>;

export type FileKind = keyof typeof kinds;

/** Every kind of file: what people call it, where it is shown and how it is recognised. */
export const fileKinds: Record<FileKind, KindEntry> = kinds;

const entries = Object.entries(fileKinds) as [FileKind, KindEntry][];
const kindsByExt = new Map(entries.flatMap(([kind, { exts = [] }]) => exts.map(ext => [ext, kind])));

/** These are documents to people, whatever their program calls them. */
const officeExts = new Set(['pdf', 'doc', 'docx', 'xls', 'xlsx', 'csv', 'rtf', 'ppt', 'pptx']);

/** The kind of a lower-case ending or online-document type. */
export const fileKindOf = (ext = ''): FileKind => kindsByExt.get(ext) ?? 'unknown';

const codeExts = new Set(fileKinds.html.exts!.filter(ext => !ext.startsWith('htm')));
const rareKinds: readonly FileKind[] = ['link', 'ofd', 'apk', 'ipa', 'flash'];

/** The safe box knows fewer kinds. */
export function safeBoxFileKindOf(ext = ''): FileKind {
  const kind = fileKindOf(ext);
  return codeExts.has(ext) || rareKinds.includes(kind) ? 'unknown' : kind;
}

export type KindSource = Pick<DiskItem, 'isDir' | 'name' | 'fileType'>;

/** The lower-case ending or online-document type; a folder has none. */
export const extOfItem = ({ isDir, name, fileType }: KindSource): string | undefined =>
  isDir ? undefined : fileType?.toLowerCase() || extOfName(name);

export const fileKindOfItem = (item: KindSource): FileKind =>
  item.isDir ? 'folder' : fileKindOf(extOfItem(item));

export function typeLabelOf(kind: FileKind, ext = ''): string {
  const isOffice = kind !== 'folder' && officeExts.has(ext.toLowerCase());
  return translateRuntimeText(fileKinds[isOffice ? 'document' : kind].label);
}
