import type { VersionRequestSigner } from '../../common/version/requestSigner';
import type { RequestService } from '../foundation/request/RequestService';

/** Calls the version services, which know the client by its signature and need no session. */
export class SignedVersionRequest {
  constructor(
    private readonly needs: {
      requestService: Pick<RequestService, 'rest'>;
      signer: VersionRequestSigner;
      basePath: string;
    },
  ) {}

  get<Answer>(path: string, query?: Record<string, string>): Promise<Answer> {
    return this.call('GET', query ? `${path}?${new URLSearchParams(query)}` : path);
  }

  post<Answer>(path: string, body: object): Promise<Answer> {
    return this.call('POST', path, body);
  }

  private async call<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    const url = this.needs.basePath + path;
    const headers = await this.needs.signer.sign({ method, url, body });
    return this.needs.requestService.rest({ url, method, headers, body, isForeign: true });
  }
}
