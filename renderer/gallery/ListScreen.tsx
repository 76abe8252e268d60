import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import {
  Button,
  Checkbox,
  EllipsisText,
  FileKindPicture,
  joinClasses,
  Menu,
  type PictureKind,
  SegmentedSwitch,
  TabStrip,
} from '../kit';
import { fileMenu } from './Overlays';
import { longName, sample } from './sample';
import './samples.css';

const files = (): { name: string; kind: PictureKind; time: string; type: string; size: string }[] => [
  {
    name: sample('客户资料', 'Clients'),
    kind: 'folder',
    time: '12-24 09:41',
    type: translate('文件夹'),
    size: '-',
  },
  {
    name: sample('供应商报价收集', 'Supplier quotes'),
    kind: 'folder-inbox',
    time: '12-19 11:05',
    type: translate('文件夹'),
    size: '-',
  },
  { name: longName, kind: 'document', time: '12-24 10:26', type: translate('文档'), size: '1.84 MB' },
  {
    name: sample('2026 年度预算.xlsx', 'Budget 2026.xlsx'),
    kind: 'spreadsheet',
    time: '12-24 09:58',
    type: translate('文档'),
    size: '624.50 KB',
  },
  {
    name: sample('青岛栈桥清晨.jpg', 'Harbour at dawn.jpg'),
    kind: 'image',
    time: '12-23 21:14',
    type: translate('图片'),
    size: '8.32 MB',
  },
  {
    name: sample('租赁合同_双方盖章扫描件.pdf', 'Lease_signed and stamped.pdf'),
    kind: 'pdf',
    time: '12-23 16:02',
    type: translate('文档'),
    size: '12.70 MB',
  },
  {
    name: sample('新品发布会现场剪辑_最终版.mp4', 'Launch event_final cut.mp4'),
    kind: 'video',
    time: '12-21 20:45',
    type: translate('视频'),
    size: '1.26 GB',
  },
  {
    name: sample('官网素材包.zip', 'Website assets.zip'),
    kind: 'zip',
    time: '12-18 09:12',
    type: translate('压缩包'),
    size: '248.06 MB',
  },
];

export function ListScreen() {
  const rows = files();
  const [selected, setSelected] = useState<ReadonlySet<number>>(new Set([2, 3, 5]));
  const [menu, setMenu] = useState<{ x: number; y: number }>();
  const [view, setView] = useState('list');
  const [tab, setTab] = useState('all');
  const toggle = (row: number, on: boolean) =>
    setSelected(new Set(on ? [...selected, row] : [...selected].filter(other => other !== row)));
  const all = selected.size === rows.length;
  return (
    <div className="sample-list">
      <div className="sample-list__tools">
        <Button theme="primary" icon="upload" menuOpen={false}>
          {translate('上传')}
        </Button>
        <Button icon="add" menuOpen={false}>
          {translate('新建')}
        </Button>
      </div>
      <div className="sample-list__filter">
        <TabStrip
          label={translate('类型')}
          items={[
            { key: 'all', label: translate('全部') },
            { key: 'doc', label: translate('文档') },
            { key: 'image', label: translate('图片') },
            { key: 'video', label: translate('视频') },
          ]}
          activeKey={tab}
          onChange={setTab}
        />
        <SegmentedSwitch
          ariaLabel={sample('视图', 'View')}
          options={[
            { key: 'list', label: sample('列表', 'List'), icon: 'view-list' },
            { key: 'grid', label: sample('网格', 'Grid'), icon: 'view-grid' },
          ]}
          value={view}
          onChange={setView}
        />
      </div>
      <div className="sample-list__head">
        <Checkbox
          aria-label={translate('全选')}
          checked={all}
          mixed={selected.size > 0 && !all}
          onChange={() => setSelected(new Set(all ? [] : rows.keys()))}
        />
        <span className="sample-list__head-name">{translate('名称')}</span>
        <span>{translate('修改时间')}</span>
        <span>{translate('类型')}</span>
        <span>{translate('大小')}</span>
      </div>
      {rows.map(({ name, kind, time, type, size }, row) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: the menu's entries are also on the selection bar
        <div
          key={name}
          className={joinClasses('sample-list__row', selected.has(row) && 'sample-list__row--selected')}
          onContextMenu={event => {
            event.preventDefault();
            setMenu({ x: event.clientX, y: event.clientY });
          }}
        >
          <Checkbox aria-label={name} checked={selected.has(row)} onChange={on => toggle(row, on)} />
          <FileKindPicture kind={kind} />
          <EllipsisText className="sample-list__name" text={name} />
          <span>{time}</span>
          <span>{type}</span>
          <span>{size}</span>
        </div>
      ))}
      {selected.size > 0 && (
        <div className="sample-list__bar">
          {/* The bar is dark in both themes, and so are the controls on it. */}
          <div className="sample-list__actions" data-theme="dark">
            <span>
              {translate('已选择\u00A0{{selectedCount}}\u00A0项', { selectedCount: selected.size })}
            </span>
            <Button variant="text" icon="download">
              {translate('下载')}
            </Button>
            <Button variant="text" icon="share">
              {translate('分享')}
            </Button>
            <Button variant="text" icon="delete">
              {translate('删除')}
            </Button>
            <Button variant="text" onClick={() => setSelected(new Set())}>
              {translate('取消选择')}
            </Button>
          </div>
        </div>
      )}
      <Menu open={Boolean(menu)} position={menu} items={fileMenu()} onClose={() => setMenu(undefined)} />
    </div>
  );
}
