export interface RequestToSign {
  method: string;
  url: string;
  body?: unknown;
}

export interface VersionRequestSigner {
  /** The headers to add; none where the address isn't one of the version services. */
  sign(request: RequestToSign): Promise<Record<string, string>>;
}

interface SignerNeeds {
  /** Names the application and is the key, too. */
  appKey: string;
  getCredential(): Promise<{ uid: string; uidKey?: string } | undefined>;
}

/** Signs what is asked of the update-policy service. */
export function createVersionRequestSigner({ appKey, getCredential }: SignerNeeds): VersionRequestSigner {
  return {
    async sign({ method, url, body }) {
      if (!isSignedAddress(url)) return {};
      const path = pathWithQuery(url);
      const timestamp = String(Date.now());
      const text = await textToSign({ method, path, timestamp, body: bodyText(body) });
      const signature = await hmacSha256Hex(appKey, text);
      const credential = await getCredential();
      return {
        Authorization: `V1-HMAC-SHA256 Credential=${appKey}, SignedHeaders=x-timestamp, Signature=${signature}`,
        'X-Timestamp': timestamp,
        'X-Contract-Version': '1',
        ...(credential && { 'X-Uid': credential.uid }),
        ...(credential?.uidKey && { 'X-Uid-Key': credential.uidKey }),
      };
    },
  };
}

/** Such an address must go out as it is. */
export function isSignedAddress(address: string): boolean {
  const path = pathWithQuery(address);
  return path.startsWith('/client/version/') || path.includes('/update-service/client/version/');
}

const bodyText = (body: unknown) => (body === undefined ? '' : JSON.stringify(body));

/** The service builds the same text from what it receives. */
export const textToSign = async (request: {
  method: string;
  path: string;
  timestamp: string;
  body: string;
}) =>
  [request.method.toUpperCase(), request.path, request.timestamp, await sha256Hex(request.body)].join('\n');

/** Of a whole web address; any other text stays as it is. */
export function pathWithQuery(address: string): string {
  if (!/^https?:\/\//i.test(address)) return address;
  try {
    const { pathname, search } = new URL(address);
    return pathname + search;
  } catch {
    return address;
  }
}

const bytesOf = (text: string) => new TextEncoder().encode(text);
const hexOf = (bytes: ArrayBuffer) =>
  Array.from(new Uint8Array(bytes), byte => byte.toString(16).padStart(2, '0')).join('');

export const sha256Hex = async (text: string): Promise<string> =>
  hexOf(await crypto.subtle.digest('SHA-256', bytesOf(text)));

export async function hmacSha256Hex(key: string, text: string): Promise<string> {
  const algorithm = { name: 'HMAC', hash: 'SHA-256' } as const;
  const imported = await crypto.subtle.importKey('raw', bytesOf(key), algorithm, false, ['sign']);
  return hexOf(await crypto.subtle.sign('HMAC', imported, bytesOf(text)));
}
