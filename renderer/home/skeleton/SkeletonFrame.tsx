import type { ReactNode } from 'react';
import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import type { UiText } from '../../foundation/i18n/uiTexts';
import { type IconId, KitIcon, Mark, ProgressBar, Tag } from '../../kit';
import './SkeletonFrame.css';

const places = {
  files: { label: '文件', about: '文件管理与目录浏览', icon: 'folder' },
  album: { label: '相册', about: '智能相册与时光轴', icon: 'image' },
  transfer: { label: '传输', about: '上传下载与传输列表', icon: 'swap' },
  share: { label: '共享', about: '共享链接与协作', icon: 'share' },
  settings: { label: '设置', about: '偏好与系统配置', icon: 'setting' },
} satisfies Record<string, { label: UiText; about: UiText; icon: IconId }>;

export type Place = keyof typeof places;

export const labelOf = (place: Place): string => translateRuntimeText(places[place].label);

/** Looks like a tool of the page and does nothing. */
export const Inert = ({ text }: { text: UiText }) => (
  <span className="app-shell__inert">{translateRuntimeText(text)}</span>
);

interface SkeletonFrameProps {
  active: Place;
  onChange: (place: Place) => void;
  children: ReactNode;
}

export const SkeletonFrame = ({ active, onChange, children }: SkeletonFrameProps) => (
  <div className="app-shell">
    <header className="app-shell__header">
      <Mark size={22} />
      <strong>{translate('Valdren Harbel')}</strong>
      <Tag text="10.0" />
      <Inert text="上传" />
      <Inert text="新建" />
      <span className="app-shell__search">
        <KitIcon id="search" size={16} />
        {translate('搜索文件…')}
      </span>
    </header>
    <div className="app-shell__main">
      <nav className="app-shell__side">
        {(Object.keys(places) as Place[]).map(place => (
          <button
            key={place}
            type="button"
            className="app-shell__entry"
            aria-current={place === active ? 'page' : undefined}
            onClick={() => onChange(place)}
          >
            <KitIcon id={places[place].icon} size={20} />
            <span>
              {labelOf(place)}
              <small>{translateRuntimeText(places[place].about)}</small>
            </span>
          </button>
        ))}
        <div className="app-shell__storage">
          {translate('存储空间')}
          <ProgressBar value={0.17} label={translate('存储空间')} />
          340 GB / 2 TB
        </div>
      </nav>
      <main className="app-shell__content">{children}</main>
    </div>
    <footer className="app-shell__footer">
      <span className="app-shell__good">{translate('同步就绪')}</span>
      <span>{translate('缓存正常')}</span>
      <span className="app-shell__version">{translate('Valdren Harbel 10.0')}</span>
    </footer>
  </div>
);
