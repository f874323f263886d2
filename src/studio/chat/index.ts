import './chat.css';

export { type Chat, createChat, useChat } from './createChat';
export { chatPart } from './state';
export { ChatView } from './view/ChatView';
export { CommunityChat } from './view/CommunityChat';
export { Watching } from './view/Watching';
