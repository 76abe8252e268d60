import { useEffect, useMemo, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../fileList/controls/Breadcrumb';
import { OpenProgressCell } from '../fileList/controls/OpenProgressCell';
import { PageHeader } from '../fileList/controls/PageHeader';
import { SortMenu } from '../fileList/controls/SortMenu';
import { type ViewMode, ViewSwitch } from '../fileList/controls/ViewSwitch';
import { FileView } from '../fileList/FileView';
import { toDiskRow } from '../fileList/kinds/fileRow';
import { itemComparison, type SortSpec } from '../fileList/kinds/itemOrder';
import { listTypeTabs, type TypeTab } from '../fileList/kinds/typeTabs';
import { useEditedName } from '../fileList/rows/useEditedName';
import { useListRows } from '../fileList/rows/useListRows';
import { usePageMenu } from '../fileList/usePageMenu';
import { translate } from '../foundation/i18n/i18n';
import { Button, TabStrip } from '../kit';
import { fileMenu } from './Overlays';
import { longName, photo, sample } from './sample';
import './samples.css';

const hour = 3600_000;

/** Names with a size in bytes, and how many hours ago they changed. */
const samples = (): [name: string, size: number, age: number, more?: Partial<DiskItem>][] => [
  [sample('客户资料', 'Clients'), 0, 1, { isDir: true }],
  [sample('供应商报价收集', 'Supplier quotes'), 0, 130, { isDir: true, inboxKey: 'inbox' }],
  [longName, 1_929_380, 2],
  [sample('2026 年度预算.xlsx', 'Budget 2026.xlsx'), 639_488, 3],
  [sample('青岛栈桥清晨.jpg', 'Harbour at dawn.jpg'), 8_724_152, 26, { thumbUrl: photo }],
  [sample('租赁合同_双方盖章扫描件.pdf', 'Lease_signed and stamped.pdf'), 13_316_915, 30],
  [sample('新品发布会现场剪辑.mp4', 'Launch event.mp4'), 1_352_914_698, 90],
  [sample('品牌升级提案.pptx', 'Rebranding proposal.pptx'), 37_937_479, 120],
  [sample('报名表', 'Registration'), 0, 140, { fileType: 'valdren_form' }],
  [sample('官网素材包.zip', 'Website assets.zip'), 260_109_762, 9000],
  [sample('背景音乐小样.mp3', 'Background music.mp3'), 3_109_762, 9100],
];

const sampleItems = (): DiskItem[] =>
  samples().map(([name, size, age, more]) => ({
    key: name,
    parentKey: '',
    name,
    size,
    isDir: false,
    modifyTime: Date.now() - age * hour,
    ...more,
  }));

const keyOf = ({ key }: DiskItem) => key;
const progress = <OpenProgressCell openState={{ status: 'downloading', progress: 64 }} onCancel={() => {}} />;

export function ListScreen() {
  const [items] = useState(sampleItems);
  const [sort, setSort] = useState<SortSpec>({ sortBy: 'modifyTime', sortDir: 'desc' });
  const order = useMemo(() => ({ listKey: 'samples', compare: itemComparison(sort) }), [sort]);
  const { rows, selection, selectedItems } = useListRows(items, keyOf, order);
  const { openMenu, menuOf } = usePageMenu(selection);
  const [view, setView] = useState<ViewMode>('list');
  const [tab, setTab] = useState<TypeTab>('all');
  const { editedId, draft, startEditing, stopEditing } = useEditedName();
  useEffect(() => {
    selection.set(new Set([2, 3, 5].map(index => items[index]!.key)));
    startEditing(items[7]!.key);
  }, []);
  return (
    <div className="sample-list">
      <PageHeader
        metaSlot={
          <>
            <Button theme="primary" icon="upload" menuOpen={false}>
              {translate('上传')}
            </Button>
            <Button icon="add" menuOpen={false}>
              {translate('新建')}
            </Button>
          </>
        }
        titleSlot={
          view === 'list' ? (
            <TabStrip label={translate('类型')} items={listTypeTabs()} activeKey={tab} onChange={setTab} />
          ) : (
            <Breadcrumb items={path()} />
          )
        }
        actionsSlot={
          <>
            {view === 'grid' && <SortMenu sort={sort} onChange={setSort} />}
            <ViewSwitch mode={view} onChange={setView} />
          </>
        }
      />
      <FileView
        rows={rows}
        selection={selection}
        selectedCount={selectedItems.length}
        viewMode={view}
        sort={sort}
        onSortChange={setSort}
        naming={{ editedId, draft, commit: stopEditing, cancel: stopEditing }}
        entryOf={item => {
          const row = toDiskRow(item);
          return {
            ...row,
            dimmed: row.ext === 'zip',
            progressSlot: view === 'list' && row.ext === 'mp4' && progress,
          };
        }}
        onOpen={({ key }) => startEditing(key)}
        onMenu={openMenu}
      />
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={selectedItems.length === rows.count}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={[
          { key: 'download', icon: 'download', label: translate('下载'), onClick: () => {} },
          { key: 'share', icon: 'share', label: translate('分享'), onClick: () => {} },
          { key: 'delete', icon: 'delete', label: translate('删除'), onClick: () => {} },
        ]}
        moreActions={[
          { key: 'move', icon: 'folder-move', label: translate('移动到'), onClick: () => {} },
          { key: 'rename', icon: 'edit', label: translate('重命名'), disabled: true, onClick: () => {} },
        ]}
      />
      {menuOf(fileMenu())}
    </div>
  );
}

const path = () =>
  ['Harbel', sample('设计部', 'Design'), '2025', sample('夏季产品拍摄', 'Summer shoot')].map(label => ({
    key: label,
    label,
    onClick: () => {},
  }));
