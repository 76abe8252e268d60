import { type ReactNode, useEffect, useState } from 'react';
import { Provider } from 'react-redux';
import { channels } from '../../bridge/channels';
import type { DroppedFile } from '../../bridge/page/dragDrop';
import '../../bridge/page/globals';
import { createServiceContainer } from '../foundation/container/ServiceContainer';
import { ServiceContainerProvider, useService } from '../foundation/container/useService';
import { currentLanguage } from '../foundation/i18n/i18n';
import { createLogger } from '../foundation/log';
import { followHostNetwork } from '../foundation/network/followHostNetwork';
import { NetworkService, networkServiceToken } from '../foundation/network/NetworkService';
import { findPlatform } from '../foundation/platform/registry';
import { startPlatform } from '../foundation/platform/startPlatform';
import { usePlatform } from '../foundation/platform/usePlatform';
import { useAppSelector } from '../foundation/store/appState';
import { selectAuthStatus } from '../foundation/store/selectors';
import { Button, Input, Select } from '../kit';
import { createAppStore } from '../mainPage/appStore';
import { sample } from './sample';
import './HostPanel.css';

/** For developers: shows that a page reaches its host, through all that pages put between the two. */
export const HostPanel = () =>
  globalThis.vdBridge ? <ConnectedPanel /> : sample('此页面没有主机。', 'This page has no host.');

function ConnectedPanel() {
  const [{ store, container }] = useState(startPage);
  useEffect(() => () => void container.resetInstances(), [container]);
  return (
    <Provider store={store}>
      <ServiceContainerProvider container={container}>
        <dl className="host-panel">
          <LanguageRow />
          <StorageRow />
          <LogRow />
          <StateRow />
          <DropRow />
        </dl>
      </ServiceContainerProvider>
    </Provider>
  );
}

function startPage() {
  if (!findPlatform()) startPlatform();
  const container = createServiceContainer();
  container.register(
    networkServiceToken,
    () => new NetworkService({ onPlatformStatusChange: followHostNetwork(vdBridge.network) }),
  );
  return { store: createAppStore(), container };
}

const Row = ({ name, children }: { name: string; children: ReactNode }) => (
  <>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </>
);

function LanguageRow() {
  const { ipc } = usePlatform();
  return (
    <Row name={sample('语言', 'Language')}>
      <Select
        label={sample('语言', 'Language')}
        options={[
          { value: 'zh-CN', label: '简体中文' },
          { value: 'en-US', label: 'English' },
        ]}
        value={currentLanguage()}
        onChange={language => void ipc.invoke(channels.settings.setLanguage, language)}
      />
    </Row>
  );
}

function StorageRow() {
  const { storage, ipc } = usePlatform();
  const [key, setKey] = useState('host-panel');
  const [value, setValue] = useState('');
  const [, showAgain] = useState({});
  useEffect(() => ipc.on(channels.storage.changed, showAgain), [ipc]);
  return (
    <Row name={sample('存储', 'Storage')}>
      <Input aria-label={sample('键', 'Key')} value={key} onChange={setKey} />
      <Input aria-label={sample('值', 'Value')} value={value} onChange={setValue} />
      <Button
        onClick={() => {
          storage.setString(key, value);
          showAgain({});
        }}
      >
        {sample('写入', 'Write')}
      </Button>
      <output data-name="stored">{storage.getString(key) ?? '–'}</output>
    </Row>
  );
}

const log = createLogger('HostPanel');

function LogRow() {
  const [line, setLine] = useState('');
  return (
    <Row name={sample('日志', 'Log')}>
      <Input aria-label={sample('日志内容', 'Line')} value={line} onChange={setLine} />
      <Button onClick={() => log.info(line)}>{sample('记录', 'Log')}</Button>
    </Row>
  );
}

function StateRow() {
  const network = useService(networkServiceToken);
  const [online, setOnline] = useState(network.isOnline());
  useEffect(() => network.onStatusChange(setOnline), [network]);
  const account = useAppSelector(selectAuthStatus);
  return (
    <Row name={sample('状态', 'State')}>
      <output data-name="network">{online ? sample('在线', 'Online') : sample('离线', 'Offline')}</output>
      <output data-name="account">{account}</output>
    </Row>
  );
}

function DropRow() {
  const { dragdrop } = usePlatform();
  const [files, setFiles] = useState<DroppedFile[]>([]);
  useEffect(
    () => dragdrop.onDragDropEvent(event => event.type === 'drop' && setFiles(event.files)),
    [dragdrop],
  );
  return (
    <Row name={sample('拖入的文件', 'Dropped Files')}>
      <ul data-name="dropped">
        {files.map(({ path }) => (
          <li key={path}>{path}</li>
        ))}
      </ul>
    </Row>
  );
}
