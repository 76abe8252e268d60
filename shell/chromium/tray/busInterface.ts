import { interface as dbus } from 'dbus-next';

/** What other programs can call over a bus. The members are named by `configureMembers` of the class. */
export class BusInterface extends dbus.Interface {
  constructor(name: string) {
    super(name);
    // The package's constructor covers up what `configureMembers` has put on the class.
    delete this.$methods;
    delete this.$properties;
    delete this.$signals;
  }
}
