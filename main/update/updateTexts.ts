import type { Language } from '../../common/settings';

interface UpdateTexts {
  disabled: string;
  quit: string;
  title: string;
  isLatest: string;
  running(version: string): string;
  failed: string;
  forAdministrator: string;
  ok: string;
}

/** Of the boxes that the host shows. */
export const updateTexts: Record<Language, UpdateTexts> = {
  'zh-CN': {
    disabled: '服务已停服，请稍后重试',
    quit: '退出',
    title: '检查更新',
    isLatest: '当前已是最新版本',
    running: version => `当前版本：${version}`,
    failed: '更新失败，请稍后重试',
    forAdministrator: '当前系统不支持自动更新，请联系安装 Harbel 的管理员',
    ok: '确定',
  },
  'en-US': {
    disabled: 'The service is out of operation. Please try again later.',
    quit: 'Quit',
    title: 'Check for updates',
    isLatest: 'You have the latest version.',
    running: version => `Current version: ${version}`,
    failed: 'The update failed. Please try again later.',
    forAdministrator:
      'This system does not support automatic updates. Please ask the administrator who installed Harbel.',
    ok: 'OK',
  },
};
