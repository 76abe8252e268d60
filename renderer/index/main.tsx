import { type ReactNode, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';
import { defaultCloudPort, makeConfig } from '../../common/config';

const { siteAddress } = makeConfig(defaultCloudPort);

function Row({ name, children }: { name: string; children: ReactNode }) {
  return (
    <>
      <dt>{name}</dt>
      <dd data-name={name}>{children}</dd>
    </>
  );
}

function Index() {
  const [tabs, setTabs] = useState('');
  const [refreshes, setRefreshes] = useState(0);
  const [dropped, setDropped] = useState<string[]>([]);
  const [exported, setExported] = useState('');

  useEffect(() => {
    void vdBridge.tab.listTabs().then(open => setTabs(open.map(tab => tab.title).join(', ')));
    const stops = [
      vdBridge.ipc.on(channels.tab.refresh, () => setRefreshes(count => count + 1)),
      vdBridge.dragdrop.onDragDropEvent(event => {
        if (event.type === 'drop') setDropped(event.files.map(file => file.path));
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  const openTab = () =>
    vdBridge.tab.createTab({ tabId: `tab-${Date.now()}`, title: 'Harbel 2', url: location.href });
  const exportLogs = async () => setExported(JSON.stringify(await vdBridge.log.export(7)));

  return (
    <main>
      <h1>Harbel</h1>
      <dl>
        <Row name="版本">{vdAppVersion}</Row>
        <Row name="语言">{vdInitialLanguage}</Row>
        <Row name="标签页">{tabs}</Row>
        <Row name="同步读取">{vdBridge.ipc.invokeSync(channels.version.getAppVersionSync)}</Row>
        <Row name="刷新次数">{refreshes}</Row>
        <Row name="拖入的文件">
          {dropped.map(path => (
            <div key={path}>{path}</div>
          ))}
        </Row>
        <Row name="日志">{exported}</Row>
      </dl>
      <button type="button" onClick={() => vdBridge.ipc.invoke(channels.settings.openSettings, {})}>
        设置
      </button>{' '}
      <button
        type="button"
        onClick={() => vdBridge.ipc.invoke(channels.window.openWebWindow, { url: siteAddress })}
      >
        网页窗口
      </button>{' '}
      <button type="button" onClick={openTab}>
        新标签页
      </button>{' '}
      <button type="button" onClick={exportLogs}>
        导出日志
      </button>
    </main>
  );
}

createRoot(document.getElementById('root')!).render(<Index />);
