export { HandleModal } from './HandleModal';
export { handleRequestStore } from './handleRequests';
