import './cards.css';

export { AudienceCard } from './AudienceCard';
export { GuestRoomSummaryCard } from './GuestRoomSummaryCard';
export { CornerNotice, NoticeModalHost } from './NoticeModalHost';
export { StageFrame } from './StageFrame';
export { StreamHealthCard } from './StreamHealthCard';
