/*
 * Draws a coloured tile with one wide corner and lays a white sign over it. Colour and sign come
 * from the same entry of one table, whose keys are also the permitted values of the place, so a
 * new place needs only a new entry. The drawing gets no label and is therefore hidden from screen
 * readers.
 */
import { Drawing } from './Drawing';

/**
 * Signs share the 24 by 24 box with the tile, which covers 2 to 22 both ways; at the default size
 * of 40 one unit is about 1.67 pixels. The short stroke in 'safe' repeats the colour of its tile
 * to look cut out of the white, so the two have to change together.
 */
const places = {
  link: {
    colour: 'var(--vd-kind-document)',
    sign: (
      <>
        <path
          fill="none"
          stroke="#fff"
          strokeWidth={1.6}
          strokeLinecap="round"
          strokeLinejoin="round"
          d="M10.6 14.9l3.3-3.3M11.5 9.7l1.3-1.3a2.9 2.9 0 0 1 4.1 4.1l-1.3 1.3M13 16.8l-1.3 1.3a2.9 2.9 0 0 1-4.1-4.1l1.3-1.3"
        />
      </>
    ),
  },
  group: {
    colour: 'var(--vd-kind-image)',
    sign: (
      <>
        <g fill="#fff">
          <circle cx={9.6} cy={10.2} r={2.2} />
          <path d="M5.6 17.6a4 4 0 0 1 8 0z" />
          <g opacity={0.7}>
            <circle cx={15.4} cy={11.4} r={1.7} />
            <path d="M14.9 17.6h3.7a3.2 3.2 0 0 0-4.4-3c.4.9.7 1.9.7 3z" />
          </g>
        </g>
      </>
    ),
  },
  note: {
    colour: 'var(--vd-kind-note)',
    sign: (
      <>
        <path
          fill="none"
          stroke="#fff"
          strokeWidth={1.6}
          strokeLinecap="round"
          strokeLinejoin="round"
          d="M7.8 17.8h8.4"
        />
        <path
          fill="#fff"
          d="m8.3 13.2 4.4-4.4a1 1 0 0 1 1.4 0l.9.9a1 1 0 0 1 0 1.4l-4.4 4.4-2.5.5a.3.3 0 0 1-.4-.4z"
        />
      </>
    ),
  },
  safe: {
    colour: 'var(--vd-kind-code)',
    sign: (
      <>
        <path
          fill="none"
          stroke="#fff"
          strokeWidth={1.6}
          strokeLinecap="round"
          strokeLinejoin="round"
          d="M9 11.4V9.8a3 3 0 0 1 6 0v1.6"
        />
        <rect fill="#fff" x={7.4} y={11.2} width={9.2} height={6.8} rx={1.6} />
        <path stroke="var(--vd-kind-code)" strokeWidth={1.5} strokeLinecap="round" d="M12 13.8v1.6" />
      </>
    ),
  },
};

/** The tile of a place that the home page leads to. */
export const ShortcutPicture = ({ place, size = 40 }: { place: keyof typeof places; size?: number }) => (
  <Drawing viewBox="0 0 24 24" width={size} height={size}>
    <path
      fill={places[place].colour}
      d="M6 2h7.5A8.5 8.5 0 0 1 22 10.5V18a4 4 0 0 1-4 4H6a4 4 0 0 1-4-4V6a4 4 0 0 1 4-4z"
    />
    {places[place].sign}
  </Drawing>
);
