import { CanvasDocument } from '../../../canvases/document/canvas-document.ts';
import { readCanvas } from '../../../canvases/markdown/read-canvas.ts';
import type { AnswerNeeds } from '../../answer-needs.ts';
import type { Turn } from '../../turn.ts';
import { asMaterial, MAX_CANVAS } from './material.ts';

/** The question, with all that its user sees around it or has given along as `context`. */
export function questionText(
  { canvases, documents, artifactStore }: AnswerNeeds,
  { request, canvasContext, conversationId, projectId, isAttended }: Turn,
  context: string,
): string {
  const canvasId = canvasContext?.canvas_id ?? canvases.latestOf(conversationId);
  const canvas = canvasId !== undefined && canvases.byId(canvasId);
  const nameOf = (id: number) => documents.findInProject(projectId, id)?.filename;
  const named = request.files.flatMap((id) => nameOf(id) ?? []);
  const viewed = request.viewed_document && nameOf(request.viewed_document);
  const files = artifactStore.filesOf(conversationId).map(({ filename }) => filename);
  const { label, part } = request.file_target ?? {};
  const told = [
    request.content,
    request.instructions,
    request.canvas_requested && 'Write it into a canvas.',
    named.length > 0 && asMaterial('the only documents to search in', named.join('\n')),
    viewed && asMaterial('the name of the document on view', viewed),
    context && asMaterial('what came along', context),
    canvas &&
      asMaterial(`the canvas "${canvas.title}"`, readCanvas(new CanvasDocument(canvas.content)), MAX_CANVAS),
    canvasContext && asMaterial('the selection in it', canvasContext.selectedContent),
    files.length > 0 && asMaterial('the files made in this conversation', files.join('\n')),
    label &&
      asMaterial(
        'the only part of a file to change',
        part?.kind === 'passage' ? `${label}: ${part.text}` : label,
      ),
    !isAttended && '(The user has scheduled this earlier, and is not there now.)',
    `(It is ${new Date().toString()}.)`,
  ];
  return told.filter(Boolean).join('\n\n');
}
