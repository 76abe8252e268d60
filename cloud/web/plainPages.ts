import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { Route } from '../route';
import { signedIn } from '../signedIn';
import { page } from './page';
import { type SiteText, siteTexts } from './siteTexts';

const site: Record<string, { title: SiteText; says: SiteText }> = {
  '/': { title: 'Harbel', says: '本机云正在运行。' },
  '/xy.html': {
    title: 'Harbel 服务协议',
    says: '本机云只在这台电脑上运行，仅供开发和体验。文件保存在本机的数据文件夹中，由您自己保管。',
  },
  '/xy-privacy.html': {
    title: 'Harbel 隐私条款',
    says: '本机云不向外发送任何数据。账号、文件和反馈只保存在这台电脑上，删除数据文件夹即全部清除。',
  },
  '/agreement.html': { title: '会员服务协议', says: '本机云的会员不收费，随时可以开通或结束。' },
  '/collected-data.html': {
    title: '个人信息收集清单',
    says: '本机云保存您的账号、文件和反馈，仅此而已。',
  },
  '/shared-data.html': { title: '第三方信息共享清单', says: '本机云不与任何人共享数据。' },
  '/authorize': { title: '授权管理', says: '没有已授权的第三方应用与设备。' },
  '/download.html': {
    title: '下载 Harbel',
    says: '在存有 Harbel 源代码的 Linux 电脑上，打开该文件夹并运行 npm start。它会安装所需组件，然后打开客户端。需要 Node.js 20 或更高版本和 Chromium。',
  },
  '/cgi-bin/download_app': { title: '下载 HarbelApp', says: '本机云不提供手机应用。' },
  '/appeal/my_appeal': { title: '我的申诉', says: '没有申诉记录。' },
  '/survey': { title: '问卷调研', says: '目前没有进行中的问卷。' },
};

const support: typeof site = {
  '/': { title: '帮助与反馈', says: '请通过反馈页面联系我们。' },
  '/storage-rules.html': {
    title: '账号冻结与数据清理规则',
    says: '账号的文件超出存储空间时，先有一段清理期。清理期结束后账号会被冻结；冻结超过 30 天，账号会被重置，数据会被清理。购买空间或清理文件后即恢复正常。',
  },
};

/** The client opens them with the person signed in, and they say whom they know. */
const personal = ['/authorize', '/appeal/my_appeal'];

export const plainPageRoutes = (cloud: Cloud): Route[] => {
  const { config } = cloud;
  return Object.entries({ [config.siteAddress]: site, [config.supportAddress]: support }).flatMap(
    ([address, pages]) =>
      Object.entries(pages).map(([path, { title, says }]) => ({
        host: new URL(address).hostname,
        method: 'GET',
        path,
        run(request) {
          const { lang, text } = siteTexts(request);
          const account = personal.includes(path) ? signedIn(request, cloud) : undefined;
          const who = account ? `<p>${escapeHtml(account.info.nick_name)}</p>` : '';
          const body = `<main><h1>${text(title)}</h1>${who}<p>${text(says)}</p></main>`;
          return page({ title: text(title), lang, body });
        },
      })),
  );
};
