import type { Socket } from 'node:net';
import type { CloudRequest } from '../CloudRequest';
import type { Fault, Faults } from './Faults';

export interface Visit {
  request: CloudRequest;
  socket: Socket;
  fault?: Fault;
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

  /** New faults don't wait for the next request, and old ones end at once. */
  meet(faults: Faults): void {
    for (const visit of this.visits) {
      visit.fault = faults.find(visit.request);
      if (visit.fault?.drop && !visit.fault.after) {
        faults.take(visit.request);
        visit.socket.destroy();
      }
    }
  }
}
