const surface = document.getElementById('myCanvas');
if (surface instanceof HTMLCanvasElement) {
  surface.width = innerWidth;
  surface.height = innerHeight;
  surface.getContext('2d')?.fillRect(20, 20, 120, 40);
  document.body.dataset.ready = 'true';
}
