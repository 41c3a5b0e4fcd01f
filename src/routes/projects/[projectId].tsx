export { ProjectRoute as default } from '@/features/projects/ProjectRoute'
