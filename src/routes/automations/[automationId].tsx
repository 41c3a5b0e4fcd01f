export { ScheduledTaskScreen as default } from '@/features/automations/task/ScheduledTaskScreen'
