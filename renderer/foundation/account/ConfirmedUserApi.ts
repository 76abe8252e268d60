import { UserApi, type UserInfoReply } from './UserApi';

/**
 * The answer that confirms a session at the start already tells all about its account. Whoever asks for that next
 * gets the same answer, and the frame is there one request earlier.
 */
export class ConfirmedUserApi extends UserApi {
  private confirmed?: UserInfoReply;

  async confirmSession(): Promise<UserInfoReply> {
    this.confirmed = await super.getUserInfo();
    return this.confirmed;
  }

  override async getUserInfo(): Promise<UserInfoReply> {
    const { confirmed } = this;
    this.confirmed = undefined;
    return confirmed ?? super.getUserInfo();
  }
}
