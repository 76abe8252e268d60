import { type GridSize, gridRoles, gridSize } from './gridRoles';
import { ListBody, type ListBodyProps } from './ListBody';
import './FileGrid.css';

/** Cards beside and below each other. What isn't a card, such as an end marker, spans a row. */
export const FileGrid = ({ children, rowCount, columnCount, ...body }: ListBodyProps & GridSize) => (
  <ListBody {...body} attributes={{ ...gridRoles.grid, ...gridSize({ rowCount, columnCount }) }} margin={32}>
    <div {...gridRoles.row} className="file-grid">
      {children}
    </div>
  </ListBody>
);
