export { ComputerHubScreen as default } from '@/features/remote/hub/ComputerHubScreen'
