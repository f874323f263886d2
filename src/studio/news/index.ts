import './news.css';

export { createNews, useNews } from './createNews';
export { News } from './News';
export { isUpdateWaiting } from './update/createUpdates';
