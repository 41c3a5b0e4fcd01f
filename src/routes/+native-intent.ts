export { redirectSystemPath } from '@/features/shell/outsideLinks'
