import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import {
  Avatar,
  Badge,
  Button,
  Checkbox,
  EllipsisText,
  IconButton,
  KitIcon,
  Loading,
  MarkedText,
  NoticeBar,
  ProgressBar,
  ProgressRing,
  RadioGroup,
  SegmentedSwitch,
  Steps,
  Switch,
  TabStrip,
  Tag,
  TextLink,
  Tooltip,
} from '../kit';
import { Group } from './Group';
import { longLabel, longName, sample } from './sample';

const themes = ['default', 'primary', 'danger', 'lamp'] as const;
const variants = ['base', 'outline', 'text'] as const;

export const Controls = () => (
  <>
    <Group title={sample('按钮', 'Buttons')}>
      {variants.map(variant => (
        <div key={variant} className="gallery__row">
          {themes.slice(0, variant === 'base' ? 4 : 3).map(theme => (
            <Button key={theme} theme={theme} variant={variant}>
              {translate('确定')}
            </Button>
          ))}
          <Button theme="primary" variant={variant} icon="upload" menuOpen={false}>
            {translate('上传')}
          </Button>
          <Button variant={variant} loading>
            {sample('保存中...', 'Saving...')}
          </Button>
          <Button theme="primary" variant={variant} disabled>
            {translate('确定')}
          </Button>
        </div>
      ))}
      <div className="gallery__row">
        <Button size="small">{translate('重试')}</Button>
        <Button size="small" theme="lamp">
          {sample('开通超级会员', 'Get SVIP')}
        </Button>
        <Button size="small" variant="text" icon="setting">
          {translate('传输设置')}
        </Button>
        <Tooltip text={sample('文件夹不能下载', 'A folder can’t be downloaded')}>
          <Button disabled icon="download">
            {translate('下载')}
          </Button>
        </Tooltip>
        <div className="gallery__narrow">
          <Button block>{longLabel}</Button>
        </div>
      </div>
      <div className="gallery__row">
        <TextLink>{translate('了解详情')}</TextLink>
        <IconButton icon="refresh" label={translate('刷新')} />
        <IconButton icon="star" label={translate('收藏')} pressed />
        <IconButton icon="delete" label={translate('删除')} disabled />
        <IconButton icon="close" label={translate('关闭')} size="small" />
      </div>
    </Group>
    <Group title={sample('选择', 'Choices')}>
      <Choices />
    </Group>
    <Group title={sample('标签页与步骤', 'Tabs and steps')}>
      <Tabs />
      <Steps
        items={[sample('验证身份', 'Verify'), sample('设置密码', 'Set a Password'), sample('完成', 'Done')]}
        current={1}
      />
    </Group>
    <Group title={sample('进度', 'Progress')}>
      <div className="gallery__row">
        <ProgressBar value={0.64} label={sample('上传', 'Upload')} />
        <ProgressBar value={0.4} status="paused" label={sample('已暂停', 'Paused')} />
        <ProgressBar value={0.2} status="error" label={sample('失败', 'Failed')} />
        <ProgressBar indeterminate label={sample('准备中', 'Preparing')} />
      </div>
      <div className="gallery__row">
        <ProgressRing value={0.7} label={sample('上传', 'Upload')}>
          <KitIcon id="pause-filled" size={14} />
        </ProgressRing>
        <ProgressRing value={0.4} status="paused" label={sample('已暂停', 'Paused')}>
          <KitIcon id="play-filled" size={14} />
        </ProgressRing>
        <ProgressRing value={1} status="success" label={sample('已完成', 'Completed')}>
          <KitIcon id="check" size={16} />
        </ProgressRing>
        <ProgressRing value={0.2} status="error" label={sample('失败', 'Failed')} />
        <ProgressRing indeterminate label={sample('准备中', 'Preparing')} />
        <Loading size="small" />
        <Loading text={translate('加载中…')} />
        <Loading size="large" />
      </div>
    </Group>
    <Group title={sample('标记', 'Marks')}>
      <div className="gallery__row">
        <Badge count={6} />
        <Badge count={12} />
        <Badge count={120} />
        <Badge count="!" />
        <Tag text={sample('笔记', 'Note')} />
        <Tag text={sample('共享', 'Shared')} theme="accent" />
        <Tag text="SVIP 5" theme="lamp" />
        <Avatar name="林晓舟" />
        <Avatar name="Lin" membership={{ isSuper: false, level: 2 }} />
        <Avatar name="Lin" membership={{ isSuper: true, level: 5 }} />
        <div className="gallery__narrow">
          <EllipsisText text={longName} />
        </div>
        <span>
          <MarkedText
            text={sample('季度报告.docx', 'Annual Report.docx')}
            keyword={sample('报告', 'report')}
          />
        </span>
      </div>
    </Group>
    <Group title={sample('通知条', 'Notices')}>
      <div className="gallery__column" style={{ maxWidth: 'none' }}>
        <NoticeBar
          theme="lamp"
          text={sample(
            '极速传输中，超级会员尊享6T空间',
            'Turbo transferring: SVIP members enjoy 6 TB of space',
          )}
          action={
            <Button size="small" theme="lamp">
              {sample('开通超级会员', 'Get SVIP')}
            </Button>
          }
          onClose={() => {}}
        />
        <NoticeBar text={sample('当前为只读模式', 'This folder is read-only')} />
        <NoticeBar theme="danger" text={sample('存储空间不足', 'Insufficient Storage')} onClose={() => {}} />
      </div>
    </Group>
  </>
);

function Choices() {
  const [checked, setChecked] = useState(true);
  const [limit, setLimit] = useState('none');
  const [view, setView] = useState('list');
  return (
    <>
      <div className="gallery__row">
        <Checkbox checked={false} aria-label={sample('未选', 'Off')} onChange={() => {}} />
        <Checkbox
          checked={checked}
          label={sample('下载任务通知', 'Download notifications')}
          onChange={setChecked}
        />
        <Checkbox checked={false} mixed label={translate('全选')} onChange={() => {}} />
        <Checkbox checked disabled label={sample('不可用', 'Unavailable')} onChange={() => {}} />
        <Checkbox checked={false} disabled label={sample('不可用', 'Unavailable')} onChange={() => {}} />
        <div className="gallery__narrow">
          <Checkbox checked label={longLabel} onChange={() => {}} />
        </div>
      </div>
      <div className="gallery__row">
        <RadioGroup
          label={sample('传输速度', 'Speed')}
          options={[
            { value: 'none', label: translate('不限速') },
            { value: 'limited', label: translate('限速') },
            { value: 'auto', label: sample('自动', 'Automatic'), disabled: true },
          ]}
          value={limit}
          onChange={setLimit}
        />
        <Switch checked={checked} label={sample('开机启动', 'Start at Login')} onChange={setChecked} />
        <Switch
          checked={!checked}
          label={sample('开机启动', 'Start at Login')}
          onChange={() => setChecked(!checked)}
        />
        <Switch checked disabled label={sample('不可用', 'Unavailable')} onChange={() => {}} />
        <SegmentedSwitch
          ariaLabel={sample('视图', 'View')}
          options={[
            { key: 'list', label: sample('列表', 'List'), icon: 'view-list' },
            { key: 'grid', label: sample('网格', 'Grid'), icon: 'view-grid' },
          ]}
          value={view}
          onChange={setView}
        />
        <SegmentedSwitch
          ariaLabel={sample('提取码', 'Extraction code')}
          options={[
            { key: 'list', label: sample('随机生成', 'Random') },
            { key: 'grid', label: sample('自定义', 'Custom') },
            { key: 'none', label: sample('不设置', 'None') },
          ]}
          value={view}
          disabled
          onChange={setView}
        />
      </div>
    </>
  );
}

function Tabs() {
  const [tab, setTab] = useState('up');
  return (
    <div className="gallery__row">
      <TabStrip
        label={translate('传输')}
        items={[
          { key: 'up', label: translate('上传'), count: 7 },
          { key: 'down', label: translate('下载'), count: 0 },
          { key: 'done', label: sample('完成', 'Done'), icon: <KitIcon id="check" size={16} /> },
          { key: 'off', label: sample('不可用', 'Unavailable'), disabled: true },
        ]}
        activeKey={tab}
        onChange={setTab}
      />
    </div>
  );
}
