import { useRef, useState } from 'react';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { type ViewMode, ViewSwitch } from '../../fileList/controls/ViewSwitch';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Menu, type MenuItem, SegmentedSwitch, TabStrip } from '../../kit';
import type { DateGranularity } from '../photos/photoView';

export type AlbumTab = 'all' | 'group';

interface AlbumHeaderProps {
  tab: AlbumTab;
  onTabChange: (tab: AlbumTab) => void;
  /** Absent where no photos are listed. */
  photos?: {
    dateGranularity: DateGranularity;
    onGranularityChange: (granularity: DateGranularity) => void;
    onFoldAll: () => void;
    viewMode: ViewMode;
    onViewModeChange: (mode: ViewMode) => void;
  };
  uploads: MenuItem[];
}

export function AlbumHeader({ tab, onTabChange, photos, uploads }: AlbumHeaderProps) {
  return (
    <PageHeader
      name={translate('照片')}
      metaSlot={<UploadPhotosMenu items={uploads} />}
      titleSlot={
        <TabStrip
          label={translate('类型')}
          items={[
            { key: 'all', label: translate('全部') },
            { key: 'group', label: translate('相册') },
          ]}
          activeKey={tab}
          onChange={onTabChange}
        />
      }
      actionsSlot={
        photos && (
          <>
            <SegmentedSwitch
              ariaLabel={translate('拍摄时间')}
              options={[
                { key: 'year', label: translate('年') },
                { key: 'month', label: translate('月') },
                { key: 'day', label: translate('日') },
              ]}
              value={photos.dateGranularity}
              onChange={photos.onGranularityChange}
              onDoubleClick={photos.onFoldAll}
            />
            <ViewSwitch mode={photos.viewMode} onChange={photos.onViewModeChange} />
          </>
        )
      }
    />
  );
}

function UploadPhotosMenu({ items }: { items: MenuItem[] }) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <Button ref={button} theme="primary" icon="upload" menuOpen={open} onClick={() => setOpen(!open)}>
        {translate('上传照片')}
      </Button>
      <Menu open={open} anchor={button} items={items} onClose={() => setOpen(false)} />
    </>
  );
}
