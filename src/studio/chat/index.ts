import './chat.css';

export { chatItemKey } from './chatItem';
export { type Chat, createChat, useChat } from './createChat';
export type { Sent } from './sending';
export { chatPart } from './state';
export { ChatMessageRow } from './view/ChatMessageRow';
export { ChatToolbar } from './view/ChatToolbar';
export { ChatView } from './view/ChatView';
export { CommunityChat } from './view/CommunityChat';
export { ComposeLine } from './view/ComposeLine';
export { useDraft } from './view/useDraft';
