import './webinar.css';

export { TimesUpNotice } from './agenda/TimesUpNotice';
export { createWebinar, useWebinar } from './createWebinar';
export { IntroDialog } from './IntroDialog';
export { ModeSwitch } from './ModeSwitch';
export { PlannedWebinarsDialog } from './plans/PlannedWebinarsDialog';
export { ScheduleWebinarDialog } from './plans/ScheduleWebinarDialog';
export { RoomQuestion } from './room/RoomQuestion';
export { RoomStatus } from './room/RoomStatus';
export { UnreachedRoomNotice } from './room/UnreachedRoomNotice';
export { MonitorNotice } from './talking/MonitorNotice';
export { ScreenPicker } from './workspace/ScreenPicker';
export { WebinarWorkspace } from './workspace/WebinarWorkspace';
