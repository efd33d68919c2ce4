import * as pdfjs from 'pdfjs-dist';
// Takes the library from where the import above puts it.
import * as components from 'pdfjs-dist/web/pdf_viewer.mjs';
import './pdfjs.css';

export { components, pdfjs };
