import { useMemo, useState } from 'react';

interface Folding {
  all: boolean;
  /** The labels for which the opposite holds. */
  others: ReadonlySet<string>;
}

export type GroupCollapse = ReturnType<typeof useGroupCollapse>;

/** Which dates are folded away, in all lists of photos alike. */
export function useGroupCollapse() {
  const [{ all, others }, change] = useState<Folding>({ all: false, others: new Set() });
  return useMemo(
    () => ({
      isCollapsed: (label: string) => others.has(label) !== all,
      toggleGroup: (label: string) =>
        change(({ all, others }) => {
          const toggled = new Set(others);
          if (!toggled.delete(label)) toggled.add(label);
          return { all, others: toggled };
        }),
      toggleAll: () => change(({ all }) => ({ all: !all, others: new Set() })),
    }),
    [all, others],
  );
}
