export interface WaveRow {
  y: number;
  /** The middles of the waves; one at each end makes a whole wave where two tiles meet. */
  at: number[];
  crest: string;
  trough: string;
}

interface WavePatternProps {
  id: string;
  width: number;
  height: number;
  /** From the outermost ring inwards, crest and trough by turns. */
  radii: number[];
  rows: WaveRow[];
}

/** Waves as rows of rings, each row covering half of the one behind it. */
export const WavePattern = ({ id, width, height, radii, rows }: WavePatternProps) => (
  <pattern id={id} width={width} height={height} patternUnits="userSpaceOnUse">
    {rows.flatMap(({ y, at, crest, trough }) =>
      at.flatMap(x =>
        radii.map((radius, ring) => (
          <circle key={`${x} ${y} ${radius}`} cx={x} cy={y} r={radius} fill={ring % 2 ? trough : crest} />
        )),
      ),
    )}
  </pattern>
);
