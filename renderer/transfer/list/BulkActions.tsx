import { Button } from '../../kit';

export interface BulkAction {
  label: string;
  disabled?: boolean;
  /** Other actions come before it. */
  isApart?: boolean;
  run: () => unknown;
}

/** The buttons at the right of the title. */
export const BulkActions = ({ actions }: { actions: BulkAction[] }) =>
  actions.map(({ label, disabled, isApart, run }) => (
    <Button
      key={label}
      variant="text"
      className={isApart ? 'transfer-bulk__apart' : undefined}
      disabled={disabled}
      // Under the second click of a double-click lies what the first has brought there.
      onClick={({ detail }) => detail > 1 || run()}
    >
      {label}
    </Button>
  ));
