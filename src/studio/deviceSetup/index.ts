export { DeviceSetupHost } from './DeviceSetupWizard';
