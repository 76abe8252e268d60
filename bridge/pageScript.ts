import { channels } from './channels';
import { contentPolicy, enforceContentPolicy } from './page/contentPolicy';
import { refuseUnwantedFiles } from './page/refuseUnwantedFiles';
import './page/globals';
import type { PageTransport } from './page/transport';
import { makeVdBridge } from './page/vdBridge';

/** Stands around this script when the shell puts it into a page. */
declare const transport: PageTransport;

const allowedOrigins = ['file://'];

function readLanguage(): string {
  try {
    return (transport.sync(channels.settings.getLanguageSync, []) as string) || 'zh-CN';
  } catch {
    return 'zh-CN';
  }
}

if (allowedOrigins.includes(location.origin)) {
  Object.assign(globalThis, {
    vdBridge: makeVdBridge(transport),
    vdGetPathForFile: (file: File) => transport.pathForFile(file),
    vdInitialLanguage: readLanguage(),
  });
  enforceContentPolicy(contentPolicy(location.pathname.replace(/.*\//, ''), vdBuild));
  refuseUnwantedFiles();
} else {
  console.warn('[security] vdBridge 未暴露：origin', location.origin, '不在应用 origin 白名单');
}
