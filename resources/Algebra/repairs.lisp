; Functions of maxima that err or never end: each stands here once more, without that.
(in-package :maxima)

; Another way for functions of maxima, in which OWN is maxima's own one: also where this file is loaded once more.
(defun own-of (function) (or (get function 'own) (setf (get function 'own) (symbol-function function))))
(defmacro mend (functions arguments &body body)
  `(progn ,@(loop for function in (if (listp functions) functions (list functions))
                  collect `(let ((own (own-of ',function)))
                             (setf (symbol-function ',function)
                                   (lambda ,arguments (macrolet ((own (&rest given) (list* 'funcall 'own given))) ,@body)))))))

; Maxima's own looks for all primes in numbers below roots, for hours where these come of decimals.
(defun $factor (e &optional minimal)
  (let ((varlist (cdr $ratvars)) (genvar nil)) (if minimal (factor e minimal) (factor e))))
; Maxima's own logarithm of a long decimal takes away one e after the other, for hours from e^(10^14), and never ends at 1/e. Here it
; gets what is left beside a power of two.
(mend fplog (x)
  (let ((power (1- (cadr x))))
    (if (or (<= (car x) 0) (<= -1 power 1)) (own x)
        (fpplus (own (list (car x) 1)) (fptimes* (intofp power) (own (intofp 2)))))))
; Maxima's own takes long for e^(-10^1500), which has no digit but 0.
(mend fpexp (x)
  (cond ((< (cadr x) 1000) (own x)) ((minusp (car x)) (list 0 0)) (t (merror "too large"))))
; Maxima's own never ends at -2^-100, whose last digit changes with each step.
(mend fpatan (x) (if (minusp (car x)) (fpminus (own (fpminus x))) (own x)))
; Lisp ends where a number has no room in memory, as 100^(4 10^12) where a solution is looked for far away, and (x/10)^(10^16)
; where logarithms are put together.
(mend (exptb cexpt) (base exponent)
  (if (and (integerp base) (integerp exponent) (> (* (integer-length (1- (abs base))) (abs exponent)) 100000000))
      (merror "too large")
      (own base exponent)))
; Maxima's own takes ln(1/x) for -ln(x), which differs for negative x.
(mend simpln (e ignored is-simple)
  (let ((x (simpcheck (cadr e) is-simple)))
    (if (and (is-call x 'mexpt) (eql (caddr x) -1) (not (eql (lasting-sign (cadr x)) 1)))
        (list '(%log simp) x)
        (own (list '(%log) x) ignored t))))
; Maxima's own takes sqrt(x) for a size, which is complex for negative x: |sqrt(x)| at -4 was 2 i, and |sqrt(x) + 1| was 1 + 2 i.
(mend simpabs (e ignored is-simple)
  (let ((x (simpcheck (cadr e) is-simple)))
    (flet ((may-be-complex (part) (and (is-radical part) (has-variables part) (not (member (attempted '$sign (cadr part)) '($pos $pz))))))
      (if (and (eq $domain '$complex) (parts-where #'may-be-complex x))
          (list '(mabs simp) x)
          (own (list '(mabs) x) ignored t)))))
; Maxima's own is 0 at 0, where a step is done: 1 from there on.
(setf (get '$unit_step 'operators) 'simplified-step)
(defun simplified-step (e ignored is-simple)
  (let ((x (simpcheck (cadr e) is-simple)))
    (case (csign x) (($zero $pos $pz) 1) ($neg 0) (t (list '($unit_step simp) x)))))
; Maxima's own takes a letter for whole numbers for no variable: n^2 had no derivative by such an n.
(mend nonvarcheck (e function) (unless (symbolp e) (own e function)))
; Maxima's own takes constants for what doubles leave of them: |e^(pi sqrt(163)) - 262537412640768743| was below 0.
(mend sign1 (e &aux (sure (and (consp e) (not (has-letters e)) (loses-digits e) (sure-decimals e 16))))
  (fpprec1 nil $fpprec)
  (own (if (or (eql sure 0) (is-call sure 'bigfloat)) sure e)))
; Maxima's own counts on 16 digits: ceiling(20!/e) was 7 too large, and floor(10^30 e) had no value.
(defun pretty-good-floor-or-ceiling (e function &optional digits)
  (declare (ignore digits))
  (let* ((bits (and (not (has-letters e)) (size-in-bits (with-many-digits e nil 20))))
         (value (and bits (< bits 10000) (fraction-at e (+ 20 (max bits 0)))))
         (nearest (and value (round value))) (beyond (and value (- value nearest))))
    (case (and value (if (< (abs beyond) 1/1000000) (attempted '$sign (difference e nearest)) (if (plusp beyond) '$pos '$neg)))
      ($zero nearest)
      ($pos (if (eq function '$floor) nearest (1+ nearest)))
      ($neg (if (eq function '$floor) (1- nearest) nearest)))))
; Maxima's own rounds 5/2 to 2, and at school it is 3.
(defun nearest-whole (x) (* (signum x) (if (floatp x) (ffloor (+ (abs x) 0.5d0)) (floor (+ (abs x) 1/2)))))
(mend simp-round (e ignored is-simple)
  (let ((x (and (null (cddr e)) (simpcheck (cadr e) is-simple))))
    (if (is-rational x) (nearest-whole (fraction-from x)) (own e ignored is-simple))))
; Where a > 1, a b - 1 is (a + 1) b - 1 for some a > 0, which tells its sign where b > 1. Maxima's own puts a + 1 for a b, too: the sign
; of a b - a was 0.
(defvar *is-shifted* nil)
(defun sign-shift (e &aux (shifted e))
  (unless *is-shifted*
    (progv '(*is-shifted* sign minus odds evens) '(t nil nil nil nil)
      (dolist (x (variables-in e))
        (let ((low (cdr (find-if (lambda (end) (and (car end) (is-rational (cdr end)) (> (fraction-from (cdr end)) 0))) (ends-in *assumptions* x)))))
          (when low (setq shifted ($expand (maxima-substitute (plus x low) x shifted))))))
      (when (and (not (eq shifted e)) (member (attempted '$sign shifted) '(nil $pnz))) (setq shifted e))))
  shifted)
; These of maxima call themselves on and on, until Lisp has no more room: parts of parts of ln(cos(x))^2 become longer and longer, the
; limit of (-1)^k binomial(n, k) leads to the next one, and so do the series on the way to the transform of sin(a sqrt(t)).
(defvar *calls-within* nil)
(mend (integrator limitinf try-expansion) (&rest arguments)
  (let ((*calls-within* (cons own *calls-within*)))
    (if (> (count own *calls-within*) 20) (merror "too long") (apply own arguments))))
; Maxima's own polylogarithms go from z to 1/z where z lies outside of the unit circle, and so on and on where rounding leaves both outside, as
; e^(1.9 i) and its inverse.
(mend (bigfloat::li2numer bigfloat::li3numer) (z &aux (size (bigfloat:abs z)))
  (own (if (and (bigfloat:> size 1) (bigfloat:>= (bigfloat:abs (bigfloat:/ z)) 1)) (bigfloat:* z (bigfloat:expt (bigfloat:- 2 size) 4)) z)))
; Maxima's own writes each part of a fraction out as the name of its letter, which took half of the time for long ones.
(defun gensym-readable (e) (declare (ignore e)) (gensym))
; At some limits maxima's makers wait in Lisp's debugger, which nobody answers.
#+gcl (setf (symbol-function 'break) (symbol-function 'error))
; Maxima's own makes 10^-101 of 10^(-10^17).
(mend fp2flo (long) (if (< (caddr long) -1080) 0d0 (own long)))
; Maxima's own calls 2/3 even, too, and takes |x|^(2/3) for x^(2/3).
(defun evnump (n) (and (integerp n) (evenp n)))

; Maxima's own turns factors around in their list, and both parts of (-k)^(1/4) are one list: x (-k)^(1/4) lost k there.
(mend risplit-expt (e) (copy-tree (own e)))
; Maxima's own adds up the angles of factors, also beyond a half turn: that of (1 - i) (a - b i) was -pi/4 - atan2(b, a) for all letters,
; and that of e^(i a) was a.
(mend absarg (e &optional only-size)
  (let* ((found (own e only-size))
         (parts (and (not only-size) (or (is-call e 'mtimes) (is-power-of-e e)) (involves e '$%i) (has-variables e) (> (largest-angle (cdr found)) (* 1.0000001 pi))
                     (reduce 'product-of-parts (mapcar 'trisplit (cdr e))))))
    (cond ((null parts) found)
          ((eql (car parts) 0) (cons (car found) (times '((rat simp) 1 2) '$%pi (call-of '%signum (times ($num (cdr parts)) ($denom (cdr parts))))))) ; that of 1/w is that of w
          (t (cons (car found) (call-of '$atan2 (cdr parts) (car parts)))))))
(defun product-of-parts (a b)
  (cons (difference (times (car a) (car b)) (times (cdr a) (cdr b))) (plus (times (car a) (cdr b)) (times (cdr a) (car b)))))
(defun largest-angle (e)
  (cond ((not (has-variables e)) (abs (or (real-at e) 0)))
        ((is-call e 'mplus) (reduce '+ (mapcar 'largest-angle (cdr e))))
        ((is-call e 'mtimes) (reduce '* (mapcar 'largest-angle (cdr e))))
        ((is-call e '%atan) (/ pi 2))
        ((is-call e '$atan2 '%atan2) pi)
        (t most-positive-fixnum)))

; Maxima's own takes e^(0.1063 t) for e^(t/10000) to the power of 1063, and never ends where some of these meet. A letter stands for each,
; and the same one for e^(0.2126 t).
(defun rate-of-power (power &aux (exponent (caddr power)))
  (if (and (is-call exponent 'mtimes) (is-rational (cadr exponent))) (fraction-from (cadr exponent)) 1))
(defun letters-for-powers (e &aux (powers (parts-where 'is-power-of-e e)) (letters nil))
  (when (some (lambda (power) (> (abs (numerator (rate-of-power power))) 100)) powers)
    (dolist (power (sort powers '< :key (lambda (power) (abs (rate-of-power power)))))
      (unless (in-letters-for-powers power letters) (push (cons (letter-for '(power)) power) letters))))
  letters)
(defun in-letters-for-powers (power letters)
  (loop for (letter . known) in letters for count = (/ (rate-of-power power) (rate-of-power known))
        when (and (integerp count) (alike1 (caddr power) (times count (caddr known)))) return (raised letter count)))
(mend ($ratsimp ratsimp-impl $factor factor-impl $radcan radcan-impl) (e &rest options &aux (letters (unless ($ratp e) (letters-for-powers e)))) ; what is compiled calls the latter
  (if (null letters) (apply own e options)
      (let ((value (apply own (by-rule (lambda (e) (when (is-power-of-e e) (in-letters-for-powers e letters))) e) options)))
        (loop for (letter . power) in letters do (setq value (maxima-substitute power letter value)))
        value)))
