/** The signed-in account. */
export interface CredentialRecord {
  uid: string;
  /** The session key that goes with the user id. */
  uidKey: string;
  /** The account number at Yelk; only for sign-ins from there. */
  uin?: string;
  harbelYelkAccessToken?: string;
  harbelYelkRefreshToken?: string;
  harbelYelkOpenid?: string;
  harbelZtAccessToken?: string;
  harbelZtRefreshToken?: string;
  harbelZtOpenid?: string;
  hbUf?: string;
  /** In milliseconds since 1970. */
  savedAt: number;
}
