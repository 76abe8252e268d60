import type { ReactNode } from 'react';
import type { RateStats } from '../../common/netDiag';
import { formatRate } from './texts';

interface CaseTableProps<Row> {
  columns: string[];
  rows: Row[];
  /** Said when the pointer rests on the row. */
  hintOf?: (row: Row) => string;
  /** Where they are fewer than the columns, the last one takes the rest. */
  cellsOf: (row: Row) => ReactNode[];
}

export const CaseTable = <Row extends { id: string }>(props: CaseTableProps<Row>) => (
  <div className="diag-table">
    <table>
      <thead>
        <tr>
          {props.columns.map(column => (
            <th key={column} scope="col">
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {props.rows.map(row => (
          <tr key={row.id} title={props.hintOf?.(row)}>
            {props.cellsOf(row).map((cell, index, { length }) => (
              <td
                key={props.columns[index]}
                colSpan={index === length - 1 ? props.columns.length - index : 1}
              >
                {cell}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
);

interface RatedCase extends RateStats {
  state: string;
  liveBps?: number;
  message: string;
}

/** Average, steady and best rate, and the rate over the time; or why there is none of them. */
export function ratesOf(result?: RatedCase): ReactNode[] {
  if (!result) return ['-', '-', '-', null];
  const { state, avgBps, steadyBps, peakBps, liveBps, samples, message } = result;
  if (state === 'running') return ['-', formatRate(liveBps), '-', null];
  if (state !== 'ok') return [message];
  return [...[avgBps, steadyBps, peakBps].map(formatRate), <Sparkline key="curve" samples={samples} />];
}

const width = 90;
const height = 22;

function Sparkline({ samples }: { samples: number[] }) {
  if (samples.length < 2) return null;
  const largest = Math.max(1, ...samples);
  const points = samples.map((sample, index) => {
    const x = (index / (samples.length - 1)) * width;
    const y = height - (sample / largest) * 20 - 1;
    return `${x.toFixed(1)},${y.toFixed(1)}`;
  });
  return (
    <svg className="diag-sparkline" width={width} height={height} aria-hidden>
      <polyline points={points.join(' ')} />
    </svg>
  );
}
