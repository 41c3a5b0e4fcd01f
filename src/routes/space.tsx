export { SpaceHubScreen as default } from '@/features/space/hub/SpaceHubScreen'
