import './chat.css';

export { type Chat, createChat, useChat } from './createChat';
export { chatPart } from './state';
export { ChatToolbar } from './view/ChatToolbar';
export { ChatView } from './view/ChatView';
export { CommunityChat } from './view/CommunityChat';
