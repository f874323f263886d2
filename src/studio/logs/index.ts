export { createEventLog } from './createEventLog';
export { createLogs, useEventLog } from './createLogs';
export { EventLog } from './EventLog';
export { installProfiles } from './profiles';
