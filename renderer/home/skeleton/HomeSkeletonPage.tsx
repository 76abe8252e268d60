import { type ReactNode, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { TabStrip } from '../../kit';
import { Inert, labelOf, type Place, SkeletonFrame } from './SkeletonFrame';
import { AlbumSketch, FilesSketch, ShareSketch, TransferSketch } from './sketches';
import './HomeSkeletonPage.css';

const tabs: Place[] = ['files', 'album', 'transfer', 'share'];

const sketches: Partial<Record<Place, ReactNode>> = {
  files: <FilesSketch />,
  album: <AlbumSketch />,
  transfer: <TransferSketch />,
  share: <ShareSketch />,
};

/** A window full of placeholders, for judging its layout. It needs no account and no service. */
export function HomeSkeletonPage() {
  const [active, setActive] = useState<Place>('files');
  return (
    <SkeletonFrame active={active} onChange={setActive}>
      <div className="home-skeleton__tools">
        <TabStrip
          label={translate('类型')}
          items={tabs.map(key => ({ key, label: labelOf(key) }))}
          activeKey={active}
          onChange={setActive}
        />
        <Inert text="排序" />
        <Inert text="视图" />
      </div>
      {sketches[active]}
      <p className="home-skeleton__note">
        {translate('当前页面为静态视觉骨架，用于验证全局布局与信息分区结构')}
      </p>
    </SkeletonFrame>
  );
}
