import { Group } from './Group';
import { sample } from './sample';

const colours = [
  ['frame', 'text'],
  ['sheet', 'text'],
  ['raised', 'text'],
  ['well', 'text'],
  ['bar', 'on-bar'],
  ['accent', 'on-accent'],
  ['accent-soft', 'accent'],
  ['lamp', 'on-lamp'],
  ['lamp-soft', 'lamp-text'],
  ['danger', 'on-danger'],
  ['danger-soft', 'danger-text'],
  ['success', 'sheet'],
  ['hover', 'text'],
  ['fill', 'text'],
  ['press', 'text'],
];
const edges = ['line', 'line-strong', 'focus'];
const textColours = [
  'text',
  'text-soft',
  'text-placeholder',
  'text-disabled',
  'accent',
  'danger-text',
  'lamp-text',
];
const texts = {
  hero: 32,
  page: 20,
  title: 16,
  strong: 14,
  body: 14,
  meta: 13,
  note: 12,
};
const spaces = [4, 8, 12, 16, 24, 32, 48];
const corners = ['4', '8', '12', 'round'];

export const Foundations = () => (
  <>
    <Group title={sample('颜色', 'Colours')}>
      <div className="gallery__swatches">
        {colours.map(([area, text]) => (
          <div
            key={area}
            className="gallery__swatch"
            style={{ background: `var(--vd-${area})`, color: `var(--vd-${text})` }}
          >
            {area}
          </div>
        ))}
        {edges.map(edge => (
          <div
            key={edge}
            className="gallery__swatch"
            style={{ boxShadow: `inset 0 0 0 2px var(--vd-${edge})` }}
          >
            {edge}
          </div>
        ))}
      </div>
    </Group>
    <Group title={sample('文字', 'Text')}>
      {Object.entries(texts).map(([name, size]) => (
        <div key={name} style={{ font: `var(--vd-type-${name})` }}>
          {sample('你的文件，随时随地', 'Your files, wherever you are')} {name} {size}
        </div>
      ))}
      <p className="gallery__row">
        {textColours.map(colour => (
          <span
            key={colour}
            style={{ color: `var(--vd-${colour})` }}
            aria-disabled={colour === 'text-disabled'}
          >
            {colour}
          </span>
        ))}
      </p>
    </Group>
    <Group title={sample('间距与圆角', 'Space and corners')}>
      <div className="gallery__spaces">
        {spaces.map(space => (
          <div key={space}>
            <div className="gallery__space" style={{ width: space, height: space }} />
            {space}
          </div>
        ))}
        {corners.map(corner => (
          <div key={corner}>
            <div
              className="gallery__space"
              style={{ width: 48, height: 48, borderRadius: `var(--vd-radius-${corner})` }}
            />
            {corner}
          </div>
        ))}
      </div>
    </Group>
  </>
);
