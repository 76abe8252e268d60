import type { HTMLAttributes, ReactNode, Ref } from 'react';
import { gridRoles } from './gridRoles';
import { type Spacers, spacerStyle } from './spacers';
import './FileGrid.css';

interface FileGridProps {
  /** The part that scrolls. */
  bodyRef: Ref<HTMLDivElement>;
  bodyEvents?: HTMLAttributes<HTMLDivElement>;
  spacers?: Spacers;
  children: ReactNode;
}

/** Cards beside and below each other. What isn't a card, such as an end marker, spans a row. */
export const FileGrid = ({ bodyRef, bodyEvents, spacers, children }: FileGridProps) => (
  <div className="file-grid">
    <div
      {...bodyEvents}
      {...gridRoles.grid}
      ref={bodyRef}
      className="file-grid__body with-spacers"
      style={spacerStyle(spacers)}
    >
      <div {...gridRoles.row} className="file-grid__cards">
        {children}
      </div>
    </div>
  </div>
);
