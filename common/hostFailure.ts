import { transferFailureTexts } from './transferFailures';

/** What the host can't do for a page, and how it says so. Pages show the text in their own language. */
export const hostFailureTexts = {
  ...transferFailureTexts,
  'tabs/full': 'Tab 数量已达上限（{{count}}），请先关闭其他 Tab',
  'tabs/exists': 'Tab "{{tab}}" 已存在',
  'download/bad-target': '下载目标路径无效',
  'download/closing': '下载服务正在关闭',
  'upload/closing': '上传服务正在关闭',
  'download/volume-missing': '原下载磁盘未挂载，请连接后重试',
  'torrent/wrong-type': '仅支持 .torrent 种子文件',
  'open/no-program': '没有可以打开此文件的程序',
  'open/no-file': '文件不存在',
  'player/missing': '播放视频需要先安装 mpv',
  'player/ended': '播放器无法播放此视频',
  'player/silent': '播放器没有响应，请重试',
  'torrent/no-file': '路径不是文件',
  'torrent/too-large': '种子文件过大（{{size}} bytes），最大支持 {{limit}} bytes',
  'update/unchecked': '安装包尚未完成校验',
} as const;

export type HostFailureCode = keyof typeof hostFailureTexts;

/** A failure without its words: whoever shows it finds them by the code, in the language of that moment. */
export interface FailureReason {
  code: HostFailureCode;
  /** What the text speaks of: names, numbers, or another reason. */
  values?: Record<string, string | number | FailureReason>;
}

/** In Chinese, as the host speaks. */
export const hostTextOf = ({ code, values = {} }: FailureReason): string =>
  hostFailureTexts[code].replace(/{{(.*?)}}/g, (_, name: string) => {
    const value = values[name];
    return typeof value === 'object' ? hostTextOf(value) : String(value);
  });

export class HostFailure extends Error {
  override name = 'HostFailure';

  constructor(
    readonly code: HostFailureCode,
    readonly values: Record<string, string | number> = {},
  ) {
    super(hostTextOf({ code, values }));
  }
}
