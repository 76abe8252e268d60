import { expect, test } from 'vitest';
import type { ShellPage } from '../../shell/types';
import { TransferPowerSave } from './TransferPowerSave';

test('the machine stays awake only while a transfer runs and its owner wants that', () => {
  let [isWanted, isAwake] = [false, false];
  const blockSuspension = () => {
    isAwake = true;
    return () => {
      isAwake = false;
    };
  };
  const powerSave = new TransferPowerSave({ blockSuspension }, () => isWanted);
  const want = (wanted: boolean) => {
    isWanted = wanted;
    powerSave.follow();
  };
  want(true);
  expect(isAwake).toBe(false);
  want(false);
  powerSave.track('a', { closed: { once() {} } } as unknown as ShellPage);
  expect(isAwake).toBe(false);
  want(true);
  expect(isAwake).toBe(true);
  want(false);
  expect(isAwake).toBe(false);
});
