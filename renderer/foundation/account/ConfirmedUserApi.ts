import { UserApi, type UserInfoReply } from './UserApi';

/**
 * The answer that confirms a session at the start already tells all about its account. Whoever asks for that next, or
 * meanwhile, gets the same answer, and the frame is there one request earlier.
 */
export class ConfirmedUserApi extends UserApi {
  private confirming?: Promise<UserInfoReply>;

  async confirmSession(): Promise<UserInfoReply> {
    this.confirming = super.getUserInfo();
    try {
      return await this.confirming;
    } catch (error) {
      this.confirming = undefined;
      throw error;
    }
  }

  override async getUserInfo(): Promise<UserInfoReply> {
    const { confirming } = this;
    this.confirming = undefined;
    return confirming ?? super.getUserInfo();
  }
}
