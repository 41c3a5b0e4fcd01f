export { ProjectAndTarnbotVisibilityScreen as default } from '@/features/settings/ProjectAndTarnbotVisibilityScreen'
