import './cards.css';

export { AudienceCard } from './AudienceCard';
export { GuestRoomSummaryCard } from './GuestRoomSummaryCard';
export { type NoticeAction, type NoticeModal, NoticeModalHost } from './NoticeModalHost';
export { StageFrame } from './StageFrame';
export { StreamHealthCard, type StreamSample } from './StreamHealthCard';
