import { DragOverlay } from '../fileList/controls/DragOverlay';
import { PhotoWall } from '../fileList/controls/PhotoWall';
import { Button, EmptyState, KitIcon, LoadErrorState, Skeleton, StartupPlaceholder } from '../kit';
import { longLabel, longName, photo, sample } from './sample';

export const States = () => (
  <div className="gallery__panels">
    <div className="gallery__panel">
      <EmptyState
        title={sample('暂无文件', 'No Files Yet')}
        hint={sample('上传或新建文件夹后会显示在这里', 'What you upload or create will show here')}
      />
    </div>
    <div className="gallery__panel">
      <LoadErrorState
        message={sample('加载失败', 'Failed to load')}
        hint={sample('网络连接中断，请检查网络后重试', 'Connection lost. Check the network and try again')}
        onRetry={() => {}}
      />
    </div>
    <div className="gallery__panel">
      <Skeleton rows={4} />
    </div>
    <div className="gallery__panel">
      <EmptyState
        picture={<KitIcon id="lock" size={48} />}
        title={longName}
        hint={longLabel}
        action={<Button theme="primary">{sample('开启保险箱', 'Open the Safe Box')}</Button>}
      />
    </div>
    <div className="gallery__panel" style={{ height: 160 }}>
      <StartupPlaceholder />
    </div>
    <div className="gallery__panel" style={{ position: 'relative', height: 160 }}>
      <DragOverlay visible />
    </div>
    <div className="gallery__panel">
      <PhotoWall
        thumbs={Array.from({ length: 8 }, (_, index) => ({
          id: `${index}`,
          name: `${index}.jpg`,
          src: index === 1 ? '' : photo,
        }))}
        totalCount={20}
        onCellClick={() => {}}
      />
    </div>
  </div>
);
