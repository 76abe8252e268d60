/*
 * Paints a wide scene from back to front: sky, far waves, piers, near waves, boat, front waves and
 * last the reflections. This order gives the depth, since each layer of water hides the foot of
 * what was painted before it. The waves are patterns filled into rectangles, and the colours are
 * fixed instead of coming from theme variables.
 */
import { useId } from 'react';
import { WavePattern, type WaveRow } from './WavePattern';

/**
 * The tile is 96 wide: one row has its wave in the middle, the other has halves at both edges that
 * join with the next tile. The outermost ring of 48 makes neighbours just touch, and the highest
 * crest lies at 592 - 48 = 544.
 */
const far: WaveRow[] = [
  { y: 592, at: [48], crest: '#e4f0ea', trough: '#dde9e3' },
  { y: 614, at: [0, 96], crest: '#dcece5', trough: '#d5e5de' },
];
/**
 * One row is enough, as the front waves begin at 642 - 56 = 586 and cover what lies below.
 */
const near: WaveRow[] = [{ y: 616, at: [56], crest: '#d4e7e0', trough: '#cde0d9' }];

/** The water darkens towards the viewer. */
const front: WaveRow[] = [
  ['#d0e5de', '#c9ded7'],
  ['#cde3db', '#c6dcd4'],
  ['#c9e1d9', '#c2dad2'],
  ['#c5dfd7', '#bed8d0'],
  ['#c2dcd4', '#bbd5cd'],
  ['#bedad2', '#b7d3cb'],
  ['#bad8d0', '#b3d1c9'],
  ['#b7d6cd', '#b0cfc6'],
  ['#b3d4cb', '#accdc4'],
].map(([crest = '', trough = ''], row) => ({
  y: 642 + 26 * row,
  at: row % 2 ? [56] : [0, 112],
  crest,
  trough,
}));

/** The harbour at first light behind the sign-in card. It fills its box, and is the same in both themes. */
export function SignInPicture({ className }: { className?: string }) {
  // Keeps the ids of the gradients and patterns apart from those of other drawings on the page.
  const id = useId();
  const fill = (name: string) => `url(#${id}${name})`;
  // As high as the pattern tiles, so the waves repeat sideways only.
  const all = { width: 1280, height: 800 };
  return (
    <svg className={className} viewBox="0 0 1280 800" preserveAspectRatio="xMinYMax slice" aria-hidden="true">
      <defs>
        <linearGradient id={`${id}sky`} x2="0" y2="1">
          <stop stopColor="#DEEAE6" />
          <stop offset="1" stopColor="#F0F4EC" />
        </linearGradient>
        <linearGradient id={`${id}mirror`} gradientUnits="userSpaceOnUse" x2="0" y1="12.5" y2="25">
          <stop stopColor="#0F5855" stopOpacity="0" />
          <stop offset=".28" stopColor="#0F5855" stopOpacity=".26" />
          <stop offset="1" stopColor="#0F5855" stopOpacity=".05" />
        </linearGradient>
        <WavePattern id={`${id}far`} width={96} height={800} radii={[48, 46, 32, 30, 17]} rows={far} />
        <WavePattern id={`${id}near`} width={112} height={800} radii={[56, 54, 37, 35, 20]} rows={near} />
        <WavePattern id={`${id}front`} width={112} height={800} radii={[56, 54, 37, 35, 20]} rows={front} />
      </defs>
      <rect width="1280" height="620" fill={fill('sky')} />
      <rect {...all} fill={fill('far')} />
      <g transform="translate(104 452) scale(10)">
        <path
          fill="#0F5855"
          d="M2 2.25a2.25 2.25 0 0 1 4.5 0V18H2zM17.5 2.25a2.25 2.25 0 0 1 4.5 0V18h-4.5z"
        />
      </g>
      <rect {...all} fill={fill('near')} />
      <path fill="#F2AE45" d="M179 549.5h90a45 45 0 0 1-90 0z" />
      <rect {...all} fill={fill('front')} />
      <g transform="translate(104 452) scale(10)">
        <path
          fill={fill('mirror')}
          d="M2 13h4.5v9.5a2.25 2.25 0 0 1-4.5 0zM17.5 13H22v9.5a2.25 2.25 0 0 1-4.5 0z"
        />
        <path fill="#F2AE45" opacity=".3" d="M8 17.2h8a4 2.6 0 0 1-8 0z" />
      </g>
    </svg>
  );
}
