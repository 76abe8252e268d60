/** Under this key a page keeps whether the account had a password of its own when that was last asked. */
export const independentPasswordKey = 'independentPassword';

/** Each account has such an entry. */
export const isOfIndependentPassword = (scopedKey: string) =>
  scopedKey.endsWith(`/${independentPasswordKey}`);
