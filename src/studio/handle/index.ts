export { HandleModal } from './HandleModal';
export { createHandleRequests, useHandleRequests } from './handleRequests';
