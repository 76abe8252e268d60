/** For https on "secure.localhost" and "secure.example", signed by itself: nobody trusts it who isn't told to. */
export const testCertificate = {
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgkSlkB03in/lb5quL
jwQmmPRDO7kUq1WB34ARrILrfb+hRANCAARxSTtgETzIELuUkjJqGaH+msRKf/Kp
wPgc3l3EunSyZW1RHCwmH94eWf1DofHUsJ5iPO1dknQVd90GisAzRPfd
-----END PRIVATE KEY-----`,
  cert: `-----BEGIN CERTIFICATE-----
MIIBhzCCASygAwIBAgIBATAKBggqhkjOPQQDAjAbMRkwFwYDVQQDDBBzZWN1cmUu
bG9jYWxob3N0MCAXDTIwMDEwMTAwMDAwMFoYDzIxMjAwMTAxMDAwMDAwWjAbMRkw
FwYDVQQDDBBzZWN1cmUubG9jYWxob3N0MFkwEwYHKoZIzj0CAQYIKoZIzj0DAQcD
QgAEcUk7YBE8yBC7lJIyahmh/prESn/yqcD4HN5dxLp0smVtURwsJh/eHln9Q6Hx
1LCeYjztXZJ0FXfdBorAM0T33aNfMF0wHQYDVR0OBBYEFMcRXvv5JatAzAHidSBG
8rmX0kBUMA8GA1UdEwEB/wQFMAMBAf8wKwYDVR0RBCQwIoIQc2VjdXJlLmxvY2Fs
aG9zdIIOc2VjdXJlLmV4YW1wbGUwCgYIKoZIzj0EAwIDSQAwRgIhANzon6oo7rmt
YKE0vO5JjUwYC7bmr/yaqO1KkU/TFWLMAiEAm95a+rPOIiLGRxiFXv9nNFl7KueN
cjqAgGV7CgTL+zU=
-----END CERTIFICATE-----`,
  /** By which the browser is told. */
  publicKeyHash: 'faH45h1UqLkkq+vcIqjnH6AK2s4Sm8VAaqx30TKMOMw=',
};
