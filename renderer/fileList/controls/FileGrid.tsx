import { gridRoles } from './gridRoles';
import { ListBody, type ListBodyProps } from './ListBody';
import './FileGrid.css';

/** Cards beside and below each other. What isn't a card, such as an end marker, spans a row. */
export const FileGrid = ({ children, ...body }: ListBodyProps) => (
  <ListBody {...body} attributes={gridRoles.grid} margin={32}>
    <div {...gridRoles.row} className="file-grid">
      {children}
    </div>
  </ListBody>
);
