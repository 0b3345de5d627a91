import { boot } from './boot.ts';

// The page's own script follows this one; both have run when the document is ready.
document.addEventListener('DOMContentLoaded', boot);
