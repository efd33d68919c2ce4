import { z } from 'zod';

export const CreateProjectRequest = z.object({ project_name: z.string() });
export type CreateProjectRequest = z.infer<typeof CreateProjectRequest>;

export const CreateProjectAnswer = z.object({ project_id: z.number().int() });
export type CreateProjectAnswer = z.infer<typeof CreateProjectAnswer>;
