import { CredentialStore } from './CredentialStore';
import { DeviceIdStore } from './DeviceIdStore';
import { MachineIdentity } from './MachineIdentity';
import { MachineSeal } from './MachineSeal';

/** Which machine this is, and who is signed in on it. */
export function openAccountFiles(userData: string) {
  const deviceId = new DeviceIdStore(userData);
  const machine = new MachineIdentity(() => deviceId.loadOrCreateDeviceId());
  const seal = new MachineSeal({ machine, userData, secret: process.env.VD_CREDENTIAL_SECRET ?? '' });
  return { deviceId, seal, credentials: new CredentialStore(seal, userData) };
}
