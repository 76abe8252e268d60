/** Where a page keeps that the account had such a password when it was last seen. */
export const independentPasswordKey = 'independentPassword';

/** Each account has such an entry. */
export const isOfIndependentPassword = (scopedKey: string) =>
  scopedKey.endsWith(`/${independentPasswordKey}`);
