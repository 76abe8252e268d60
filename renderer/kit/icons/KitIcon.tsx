import type { CSSProperties, SVGProps } from 'react';
import { joinClasses } from '../joinClasses';
import { type IconId, icons } from './icons';
import './KitIcon.css';

const sizeClasses = { small: 'lu-size-s', medium: 'lu-size-m', large: 'lu-size-l' };

type Colours = string | [string] | [string, string];

export interface KitIconProps extends Omit<SVGProps<SVGSVGElement>, 'id' | 'ref' | 'stroke' | 'fill'> {
  id: IconId;
  /** A named size, or any font size. */
  size?: keyof typeof sizeClasses | number | string;
  strokeWidth?: number;
  strokeColor?: Colours;
  fillColor?: Colours;
}

const pairOf = (colours: Colours): [string, string] => {
  const [first, second = first] = typeof colours === 'string' ? [colours] : colours;
  return [first, second];
};

export function KitIcon(props: KitIconProps) {
  const { id, size, strokeWidth, strokeColor = 'currentColor', fillColor, className, style, ...rest } = props;
  const Shape = icons[id];
  const sizeClass = sizeClasses[size as keyof typeof sizeClasses];
  const fontSize = sizeClass ? undefined : size;
  const [stroke, stroke2] = pairOf(strokeColor);
  const [fill, fill2] = pairOf(fillColor ?? 'transparent');
  const twoColours = stroke !== stroke2 || fill !== fill2;
  const colours = {
    ...(fillColor && { '--lu-icon-filled': fill }),
    ...(twoColours && { '--lu-icon-stroke-2': stroke2, '--lu-icon-fill-2': fill2 }),
  } as CSSProperties;
  return (
    <Shape
      aria-hidden="true"
      {...rest}
      className={joinClasses(
        'lu-icon',
        `lu-icon-${id}`,
        twoColours && 'lu-icon--two-colours',
        className,
        sizeClass,
      )}
      style={{ ...colours, ...style, ...(fontSize !== undefined && { fontSize }) }}
      stroke={stroke}
      fill={fill}
      strokeWidth={strokeWidth ?? (isLarge(size) ? 1.75 : 2)}
    />
  );
}

/** Thin lines look as strong at 20 px as thick ones at 16. */
const isLarge = (size: KitIconProps['size']) =>
  size === 'medium' || size === 'large' || (typeof size === 'number' && size > 16);

/** The arrow out of a tray that stands on upload buttons. */
export const UploadIcon = ({ size = 24 }: { size?: number }) => <KitIcon id="upload" size={size} />;
