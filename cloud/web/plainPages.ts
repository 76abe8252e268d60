import type { Cloud } from '../Cloud';
import type { Route } from '../route';
import { escapeText, page } from './page';

const site: Record<string, { title: string; text: string }> = {
  '/': { title: 'Harbel', text: '本机云正在运行。' },
  '/xy.html': {
    title: 'Harbel 服务协议',
    text: '本机云只在这台电脑上运行，仅供开发和体验。文件保存在本机的数据文件夹中，由您自己保管。',
  },
  '/xy-privacy.html': {
    title: 'Harbel 隐私条款',
    text: '本机云不向外发送任何数据。账号、文件和反馈只保存在这台电脑上，删除数据文件夹即全部清除。',
  },
  '/download.html': { title: '下载 Harbel', text: '您正在使用本机构建的客户端，无需另行下载。' },
  '/cgi-bin/download_app': { title: '下载 HarbelApp', text: '本机云不提供手机应用。' },
  '/appeal/my_appeal': { title: '我的申诉', text: '没有申诉记录。' },
  '/survey': { title: '问卷调研', text: '目前没有进行中的问卷。' },
};

const support: typeof site = { '/': { title: 'Harbel 帮助与反馈', text: '请通过反馈页面联系我们。' } };

export const plainPageRoutes = ({ config }: Cloud): Route[] =>
  Object.entries({ [config.siteAddress]: site, [config.supportAddress]: support }).flatMap(
    ([address, pages]) =>
      Object.entries(pages).map(([path, { title, text }]) => ({
        host: new URL(address).hostname,
        method: 'GET',
        path,
        run: () =>
          page({ title, body: `<main><h1>${escapeText(title)}</h1><p>${escapeText(text)}</p></main>` }),
      })),
  );
