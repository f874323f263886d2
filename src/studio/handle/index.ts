export { HandleModal } from './HandleModal';
export { type HandleRequest, handleRequestStore } from './handleRequests';
