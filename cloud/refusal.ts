/** The service's own codes, with the texts that clients without a table of their own show. */
const messages = {
  [-89004]: '文件可能被移动或删除，请重新上传',
  1000: '内部错误，服务器繁忙',
  1019: '目标目录不存在或已被删除',
  1020: '文件/目录无效',
  1029: '文件大小超过限制',
  1051: '文件/目录名重名错误',
  1053: '存储空间不足',
  1080: '文件/目录名过长',
  1086: '批量操作条目超上限',
  1088: '文件名或目录名无效',
  1121: '源目录不存在或已被删除',
  1902: '密码错误',
  10007: '上传服务繁忙，请稍后重试',
  10008: '上传时网络异常，请稍后重试',
  22081: '存储空间不足',
  25300: '链接下载失败，请稍后重试',
  50000: '服务器繁忙，请稍后重试',
  108388: '上传凭证过期',
  156318: '压缩包已加密，请输入密码',
  156336: '密码输入有误，请重新输入',
  190011: '您的登录信息已失效，请重新登录',
  190042: '系统错误 请重试',
  190054: '请求次数超限，请等待一段时间后重试',
  199004: '系统错误 请重试',
} as const;

export type RefusalCode = keyof typeof messages;

/** What the service declines to do, as the caller will read it. */
export class Refusal extends Error {
  constructor(
    readonly code: RefusalCode,
    message: string = messages[code],
  ) {
    super(message);
  }
}

export const refusalMessage = (code: number): string => messages[code as RefusalCode] ?? '';
