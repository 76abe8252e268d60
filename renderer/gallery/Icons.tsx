import {
  AppIcon,
  CardWaves,
  EllipsisText,
  FileKindPicture,
  type IconId,
  icons,
  KitIcon,
  Mark,
  pictureKinds,
  ShortcutPicture,
  TolvoMark,
  TransferWheel,
  WordMark,
  YelkMark,
} from '../kit';
import { Group } from './Group';
import { sample } from './sample';

export const Icons = () => (
  <>
    <Group title={sample('图标', 'Icons')}>
      <div className="gallery__icons">
        {(Object.keys(icons) as IconId[]).map(id => (
          <div key={id} className="gallery__icon">
            <KitIcon id={id} size="large" />
            <EllipsisText text={id} />
          </div>
        ))}
      </div>
    </Group>
    <Group title={sample('两种颜色', 'Two colours')}>
      <div className="gallery__row" style={{ color: 'var(--vd-accent)' }}>
        {(['home', 'folder', 'image', 'swap'] as const).map(id => (
          <KitIcon
            key={id}
            id={id}
            size="large"
            fillColor="color-mix(in srgb, currentColor 14%, transparent)"
          />
        ))}
        <KitIcon
          id="user-add"
          size="large"
          strokeColor={['var(--vd-accent)', 'var(--vd-lamp)']}
          fillColor={['var(--vd-accent-soft)', 'transparent']}
        />
      </div>
    </Group>
    <Group title={sample('文件类型', 'File kinds')}>
      <div className="gallery__icons">
        {pictureKinds.map(kind => (
          <div key={kind} className="gallery__icon">
            <FileKindPicture kind={kind} size={48} />
            {kind}
          </div>
        ))}
      </div>
    </Group>
    <Group title={sample('标志', 'Marks')}>
      <div className="gallery__row">
        <Mark size={48} />
        <AppIcon size={48} />
        <WordMark />
        <TolvoMark />
        <YelkMark />
        <TransferWheel />
        <TransferWheel member />
        <ShortcutPicture place="link" />
        <ShortcutPicture place="group" />
        <ShortcutPicture place="note" />
        <ShortcutPicture place="safe" />
        <CardWaves />
      </div>
    </Group>
  </>
);
