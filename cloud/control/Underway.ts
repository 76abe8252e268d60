import type { Socket } from 'node:net';
import type { CloudRequest } from '../CloudRequest';
import type { Fault, Faults } from './Faults';

interface Visit {
  request: CloudRequest;
  fault: Fault | undefined;
  socket: Socket;
}

/** The requests that the cloud reads or answers at the moment. */
export class Underway {
  private readonly visits = new Set<Visit>();

  /** Answers what ends it. */
  add(visit: Visit): () => void {
    this.visits.add(visit);
    return () => this.visits.delete(visit);
  }

  /** Whether as many have met the fault as it lets through at a time. */
  isFull(fault: Fault | undefined): boolean {
    if (fault?.connections === undefined) return false;
    return [...this.visits].filter(visit => visit.fault === fault).length >= fault.connections;
  }

  /** A new fault that drops requests doesn't wait for the next one. */
  cut(faults: Faults): void {
    for (const { request, socket } of this.visits) if (faults.cuts(request)) socket.destroy();
  }
}
