export { VisibleProjectsAndTarnbotsScreen as default } from '@/features/settings/VisibleProjectsAndTarnbotsScreen'
