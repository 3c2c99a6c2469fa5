; The other side of the kernel's algebra. It reads a request a line and answers a line:
;
;   (TREE ASSUMPTIONS)           decimals with more digits than a double has are (Real WHOLE POWER DIGITS): WHOLE 10^POWER
;
;   (Value TREE MESSAGE...)      each tells something worth knowing about the value
;   (Question ASSUMPTION...)     one of them has to be among the assumptions of the next request
;   (Message TAG ARGUMENT...)    why there is no value
;
; Trees are the kernel's expressions, in its own names: (Plus (Power x 2) 1). To try it:
;
;   printf ':lisp (progn (load "engine.lisp") (serve))\n((D (Sin x) x) ())\n' | maxima --very-quiet
(in-package :maxima)

; Names keep their letters as they are. Those that the engine knows are shared with the kernel's trees; all others
; live apart, so that a variable T is nothing to Lisp.
(defpackage :names (:use))
(defvar *tree-readtable* (copy-readtable nil))
(setf (readtable-case *tree-readtable*) :preserve)
(set-macro-character #\# (lambda (stream char) (declare (ignore stream char)) (error "No number sign stands in a tree."))
                     nil *tree-readtable*)

(defun know-name (name)
  (unless (eq (find-symbol (symbol-name name) :names) name) (import name :names)))

; Settings of maxima: nothing is printed, roots and logarithms have their principal values.
(setq $nolabels t $display2d nil $ratprint nil $errormsg nil $logexpand nil $lognegint t $domain '$complex $m1pbranch t
      $listarith t $float nil $numer nil $keepfloat nil $solvenullwarn nil $realonly nil $algexact nil
      $programmode t $breakup t $factorflag nil $ratepsilon 1d-15 $intanalysis t $logconcoeffp '$can_be_exponent)
; 25 10^15 ln(2), as decimals make it, is the logarithm of a number that nothing holds.
(defun $can_be_exponent (n) (if (integerp n) (< (abs n) 1000) (maxima-integerp n)))

(defvar *assumptions* nil "In maxima's form.")
(defvar *answered* nil "What is assumed, as the trees that questions are answered by.")
(defvar *has-decimals* nil "Whether a decimal number stood in the input. Where all of them were long ones, the digits of the shortest.")
(defvar *notes* nil "What is worth knowing about the value.")
(defvar *is-generic* nil "Questions are answered as for letters without any special value: positive ones, or those for which this function tells what is negative.")

(defun refuse (tag &rest arguments) (throw 'refused (cons tag arguments)))
(defun note (tag &rest arguments) (pushnew (cons tag arguments) *notes* :test 'equal))
(defun forget-note (tag) (setq *notes* (remove tag *notes* :test 'equal :key 'car)))

; What maxima makes of it, or nil when it fails. Questions and messages go further up.
(defmacro attempt (&body body)
  (let ((result (gensym)))
    `(let ((,result nil))
       (catch 'macsyma-quit (ignore-errors (setq ,result (progn ,@body))))
       ,result)))
; The same where it may refuse to answer.
(defmacro unless-refused (&body body)
  (let ((result (gensym)))
    `(let ((,result (catch 'refused (list 'found (attempt ,@body))))) (and (eq (car ,result) 'found) (cadr ,result)))))
(defun attempted (function &rest arguments) (attempt (apply 'mfuncall function arguments)))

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
; Maxima's own takes sqrt(x) for a size, which is complex for negative x: |sqrt(x)| at -4 was 2 i.
(mend simpabs (e ignored is-simple)
  (let ((x (simpcheck (cadr e) is-simple)))
    (if (and (eq $domain '$complex) (is-radical x) (has-variables x) (not (member (attempted '$sign (cadr x)) '($pos $pz))))
        (list '(mabs simp) x)
        (own (list '(mabs) x) ignored t))))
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

; Some of maxima's searches for formulas never end. Where there is another answer, nil is found after some seconds:
; the kernel interrupts this program each second. Other Lisps than Debian's search on.
(defvar *longest-search* (* 10 internal-time-units-per-second))
(defvar *end-of-search* nil "In time of the processor.")
(defmacro in-time (&body body)
  `(catch 'late
     (let ((*end-of-search* (min (+ (get-internal-run-time) *longest-search*) (or *end-of-search* most-positive-fixnum)))) ,@body)))
(defmacro in-part-of-time (&body body) `(let ((*longest-search* (floor *longest-search* 5))) (in-time ,@body)))
#+gcl (defun si::terminal-interrupt (correctable)
        (declare (ignore correctable))
        (when (and *end-of-search* (> (get-internal-run-time) *end-of-search*)) (throw 'late nil)))

; The table of heads: what stands for them in maxima, where it is a function of its own there, both ways.
(defvar *heads*
  '((|Sin| %sin) (|Cos| %cos) (|Tan| %tan) (|Cot| %cot) (|Sec| %sec) (|Csc| %csc)
    (|ArcSin| %asin) (|ArcCos| %acos) (|ArcCot| %acot) (|ArcSec| %asec) (|ArcCsc| %acsc)
    (|Sinh| %sinh) (|Cosh| %cosh) (|Tanh| %tanh) (|Coth| %coth) (|Sech| %sech) (|Csch| %csch)
    (|ArcSinh| %asinh) (|ArcCosh| %acosh) (|ArcTanh| %atanh) (|ArcCoth| %acoth)
    (|Abs| mabs) (|Sign| %signum) (|Factorial| mfactorial) (|Binomial| %binomial) (|Gamma| %gamma)
    (|Beta| $beta) (|Zeta| %zeta) (|Erf| %erf) (|Erfc| %erfc) (|Erfi| %erfi) (|InverseErf| %inverse_erf)
    (|FresnelS| %fresnel_s) (|FresnelC| %fresnel_c) (|SinIntegral| %expintegral_si) (|CosIntegral| %expintegral_ci)
    (|ExpIntegralEi| %expintegral_ei) (|LogIntegral| %expintegral_li)
    (|BesselJ| %bessel_j) (|BesselY| %bessel_y) (|BesselI| %bessel_i) (|BesselK| %bessel_k)
    (|EllipticK| %elliptic_kc) (|EllipticE| %elliptic_ec) (|EllipticF| %elliptic_f) (|ProductLog| %lambert_w)
    (|Conjugate| $conjugate) (|Min| $min) (|Max| $max) (|Floor| $floor) (|Ceiling| $ceiling) (|Round| %round)
    (|Equal| mequal) (|Unequal| mnotequal) (|Less| mlessp) (|LessEqual| mleqp) (|Greater| mgreaterp)
    (|GreaterEqual| mgeqp) (|And| mand) (|Or| mor) (|Not| mnot) (|List| mlist)
    (|HeavisideTheta| $unit_step) (|UnitStep| $unit_step) (|DiracDelta| $delta) (|Piecewise| piecewise)))
(defvar *constants*
  '((|Pi| $%pi) (|E| $%e) (|I| $%i) (|EulerGamma| $%gamma) (|Infinity| $inf) (|ComplexInfinity| $infinity)
    (|Indeterminate| $und) (|Indeterminate| $ind) (|True| t) (|False| nil)))
(dolist (row *heads*)
  (know-name (car row))
  (setf (get (car row) 'operator) (cadr row) (get (cadr row) 'head) (car row)))
(dolist (row *constants*)
  (know-name (car row))
  (setf (get (car row) 'constant) row)
  (when (cadr row) (setf (get (cadr row) 'head) (car row))))
(mapc 'know-name '(|Plus| |PlusMinus| |Times| |Power| |Sqrt| |Rule| |Derivative| |Real| |Value| |Question| |Message|
                   |Element| |NotElement| |Integers| |Rationals| |Reals| |Complexes| |C| |O|))

; A function of the kernel that takes values and gives one, all in maxima's form. One that takes any number of them
; gets a list: Lisp hands 64 arguments to a function, and no more.
(defmacro define (head arguments &body body)
  (let* ((name (intern (concatenate 'string "answer " (symbol-name head)))) (takes-all (eq (car arguments) '&rest))
         (others (member-if (lambda (a) (member a '(&optional &rest))) arguments))
         (least (length (ldiff arguments others))) (most (and (not (member '&rest others)) (+ least (max 0 (1- (length others)))))))
    `(progn (know-name ',head)
            (defun ,name ,(if takes-all (cdr arguments) arguments) ,@body)
            (setf (get ',head 'command) ',name (get ',head 'takes-all) ,takes-all (get ',head 'counts) '(,least ,most)))))

; Into maxima.

(defun call-of (operator &rest arguments) (simplifya (cons (list operator) arguments) nil))
; The same call, of what the function makes of its parts.
(defun with-parts (function e) (simplifya (cons (list (caar e)) (mapcar function (cdr e))) nil))
; What the rule makes of a part stands in its place. Where it makes nothing, it goes on inside.
(defun by-rule (rule e)
  (cond ((or (atom e) (is-index e)) e) ((funcall rule e)) (t (with-parts (lambda (part) (by-rule rule part)) e))))
; The parts of which this is true, and none within them.
(defun parts-where (test e)
  (cond ((atom e) nil) ((funcall test e) (list e)) (t (mapcan (lambda (part) (parts-where test part)) (cdr e)))))
(defun different-parts (test e) (reverse (remove-duplicates (parts-where test e) :test 'alike1 :from-end t)))
(defun sum-of-all (terms) (simplifya (cons '(mplus) terms) nil))
(defun product-of-all (factors) (simplifya (cons '(mtimes) factors) nil))
(defun plus (&rest terms) (sum-of-all terms))
(defun times (&rest factors) (product-of-all factors))
(defun raised (base exponent) (simplifya (list '(mexpt) base exponent) nil))
(defun difference (a &optional (b nil both)) (if both (plus a (times -1 b)) (times -1 a)))
(defun divided (a b)
  (when (eql b 0) (refuse "division"))
  (times a (raised b -1)))
(defun is-call (expression &rest operators) (and (consp expression) (member (caar expression) operators)))
(defun terms-in (sum) (if (is-call sum 'mplus) (cdr sum) (list sum)))
(defun factors-in (product) (if (is-call product 'mtimes) (cdr product) (list product)))
(defun is-list (expression) (is-call expression 'mlist))
(defun is-power-of-e (e) (and (is-call e 'mexpt) (eq (cadr e) '$%e)))
(defun is-index (e) (and (consp e) (member 'array (car e)) t)) ; li[2] in li[2](x)
(defun make-list-of (items) (cons '(mlist simp) items))
(defun involves (expression variable) (not (freeof variable expression)))

; Letters of its own have names that nobody types, such as |place of it|: beside "unit" for i, that of a user was i, too.
(defun variable-of (name)
  (or (get name 'variable)
      (let ((variable (intern (concatenate 'string "$_" (symbol-name name)) :maxima)))
        (setf (get variable 'head) name (get name 'variable) variable))))

; The name above a column is calculated along with its values, and so is the C[1] of a result. Maxima ends without a
; word where a text is an exponent.
(defun as-letter (tree &optional number)
  (let ((variable (intern (format nil "$~s~@[ ~d~]" tree number) :maxima))) (setf (get variable 'head) tree) variable))

; The derivatives of an unknown function are functions of their own, so that the chain rule holds for them.
(defun function-of (name &optional orders)
  (let* ((is-plain (every (lambda (order) (eql order 0)) orders))
         (text (if is-plain (symbol-name name) (format nil "~a ~{~a~^ ~}" (symbol-name name) orders)))
         (operator (intern (concatenate 'string "$f_" text) :maxima)))
    (setf (get operator 'function-name) name
          (get operator 'orders) (if is-plain nil orders)
          (get operator 'head) (if is-plain name `((|Derivative| ,@orders) ,name)))
    operator))

(defun is-unknown-function (expression) (and (consp expression) (get (caar expression) 'function-name)))

; Tells maxima the derivatives of unknown functions, as many as will be asked for.
(defun prepare-derivatives (expression depth)
  (when (and (consp expression) (> depth 0))
    (let ((operator (caar expression)))
      (when (get operator 'function-name)
        (let* ((parameters (loop for nil in (cdr expression) collect (gensym)))
               (orders (or (get operator 'orders) (mapcar (constantly 0) parameters)))
               (partial (loop for i from 0 below (length parameters)
                              collect (let ((more (copy-list orders)))
                                        (incf (nth i more))
                                        (cons (list (function-of (get operator 'function-name) more)) parameters)))))
          (setf (get operator 'grad) (cons parameters partial))
          (dolist (call partial) (prepare-derivatives call (1- depth))))))
    (dolist (part (cdr expression)) (prepare-derivatives part depth))))

; 0.1 is 1/10, as is all that has up to 15 digits. Of others, such as 0.3333333333333333, it is the shortest fraction within the
; accuracy of the number. Signs wait, since Debian's Lisp fails to take -2^63 from another negative number, and -0.0007 begins with that.
(defun fraction-of (number)
  (if (complexp number) (plus (fraction-of (realpart number)) (times '$%i (fraction-of (imagpart number))))
      (let* ((exact (rational (abs number))) (fraction (if (zerop exact) 0 (or (decimal-fraction exact) (shortest-fraction exact)))))
        (number-of (if (minusp number) (- fraction) fraction)))))
(defun decimal-fraction (exact)
  (let* ((unit (expt 10 (- 14 (floor (log exact 10))))) (near (/ (round (* exact unit)) unit)))
    (and (<= (abs (- near exact)) (/ exact (expt 2 53))) near)))
(defun shortest-fraction (exact)
  (let ((x exact) (limit (* exact (expt 10 -15))) (p0 0) (q0 1) (p1 1) (q1 0))
    (loop
      (let* ((whole (floor x)) (p (+ (* whole p1) p0)) (q (+ (* whole q1) q0)))
        (when (<= (abs (- (/ p q) exact)) limit) (return (/ p q)))
        (setq x (/ 1 (- x whole)) p0 p1 q0 q1 p1 p q1 q)))))
(defun number-of (fraction)
  (if (integerp fraction) fraction (list '(rat simp) (numerator fraction) (denominator fraction))))
(defun fraction-from (number) (if (integerp number) number (/ (cadr number) (caddr number))))
(defun is-rational (expression) (or (integerp expression) (is-call expression 'rat)))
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
(defun long-decimal (whole power digits)
  (when (> (abs power) 100000) (refuse (if (plusp power) "toolarge" "unsure"))) ; written out, as all numbers are here
  (unless (eq *has-decimals* t) (setq *has-decimals* (min digits (or *has-decimals* digits))))
  (number-of (* whole (expt 10 power))))

(defvar *of-all-digits* '(|Mod| |GCD| |LCM| |PrimeQ| |NextPrime| |Divisors| |FactorInteger| |PowerMod|)) ; 3.^42 has lost its last ones
;; Two names above columns, or measured values with their errors, are never the same: "score" - "score" is no 0.
(defvar *texts* 0)
(defvar *functions* nil) ; that are looked for: C(0) is a value of one, and no constant
(defun is-measured (tree) (and (consp tree) (eq (car tree) '|PlusMinus|)))
(defun evaluate (tree)
  (cond ((integerp tree) tree)
        ((floatp tree) (setq *has-decimals* t) (fraction-of tree))
        ((or (stringp tree) (is-measured tree)) (as-letter tree (incf *texts*)))
        ((is-constant-of-result tree) (as-letter tree))
        ((symbolp tree)
         (let ((constant (get tree 'constant))) (if constant (cadr constant) (variable-of tree))))
        ((consp (car tree)) (evaluate-call-of-call tree))
        ((equal tree '(|Slot| 1)) (refuse "unsure")) ; of a function without a formula, which is to be derived
        ((member (car tree) '(|Function| |Slot|)) (refuse "function" tree))
        ((eq (car tree) '|Real|) (apply 'long-decimal (cdr tree)))
        ((eq (car tree) '|DSolve|)
         (let ((whole (with-variable-of-functions tree)))
           (apply-head (car tree) (let ((*functions* (caddr whole))) (mapcar 'evaluate (cdr whole))))))
        ((member (car tree) '(|Solve| |NSolve|)) (evaluate-equations tree))
        ((and (member (car tree) '(|D| |Integrate| |LaplaceTransform|)) (depends-without-saying tree)) (evaluate (with-letter-of-functions tree)))
        ((and (eq (car tree) '|Integrate|) (is-integral-of-integral tree))
         (evaluate (append (list '|Integrate| (cadadr tree)) (cddr tree) (cddadr tree))))
        ((and (eq (car tree) '|Sum|) (not (equal tree (with-letter-for-0 tree))))
         (value-placed (evaluate (with-letter-for-0 tree)) (variable-of '|zero of it|) 0))
        ((and (eq (car tree) '|D|) (cddr tree))
         (with-integrals (apply-head (car tree) (cons (evaluate-to-derive (cadr tree)) (mapcar 'evaluate (cddr tree))))))
        (t (when (member (car tree) *of-all-digits*)
             (let ((number (find-if 'has-lost-digits (cdr tree)))) (when number (refuse "digits" number))))
           (apply-head (car tree) (parts-in tree 'evaluate)))))
; The sum of q^k begins with 1, also for q = 0.
(defun with-letter-for-0 (tree)
  (cond ((atom tree) tree)
        ((and (eq (car tree) '|Power|) (eql (cadr tree) 0) (not (numberp (caddr tree)))) (list '|Power| '|zero of it| (caddr tree)))
        (t (mapcar 'with-letter-for-0 tree))))
; What is no vector belongs to the next one: r × m v is r × (m v), and x ⋅ A x is x ⋅ (A x).
(defun parts-in (tree evaluate &aux (parts (cdr tree)))
  (loop while parts
        collect (let ((part (pop parts)))
                  (if (and (eq (car tree) '|Times|) (consp part) (member (car part) '(|Dot| |DotOperator| |Multiplication|)))
                      (let* ((vectors (mapcar evaluate (cdr part))) (end (last vectors)))
                        (loop while (and parts (is-vector (vector-of (car vectors))) (not (is-vector (vector-of (car end)))))
                              do (setf (car end) (apply-head '|Times| (list (car end) (funcall evaluate (pop parts))))))
                        (apply-head (car part) vectors))
                      (funcall evaluate part)))))
(defun has-lost-digits (tree) ; 1.5 10^20 has none but zeros behind the 15th
  (and (floatp tree) (> (abs tree) 9007199254740991) (/= 0 (mod (rational tree) (expt 10 (- (floor (log (abs tree) 10)) 14))))))

; The inner one is asked for where the outer one goes: 1/(x + y)^2 has no pole where x and y are positive.
(defun is-integral-of-integral (tree)
  (let ((inner (cadr tree)) (outer (cddr tree)))
    (flet ((is-range (range) (and (consp range) (eq (car range) '|List|) (= (length range) 4))))
      (and (consp inner) (eq (car inner) '|Integrate|) (every #'is-range outer) (every #'is-range (cddr inner))
           (every (lambda (range) (equal outer (subst 0 (cadr range) outer :test 'equal))) (cddr inner))))))

; The derivative of an integral up to x needs no formula for that, which may have none.
(defun evaluate-to-derive (tree)
  (cond ((atom tree) (evaluate tree))
        ((member (car tree) '(|Plus| |Times| |Power|)) (apply-head (car tree) (parts-in tree 'evaluate-to-derive)))
        ((and (eq (car tree) '|Integrate|) (null (cdddr tree)) (consp (caddr tree)) (= (length (caddr tree)) 4))
         (destructuring-bind (f range) (mapcar 'evaluate (cdr tree))
           (if (or (is-list f) (null (variables-in (make-list-of (cddr range))))) (apply-head (car tree) (list f range))
               (simplifya (list* '(%integrate) f (cdr range)) nil))))
        (t (evaluate tree))))
; With those that were left.
(defun with-integrals (e)
  (cond ((is-call e '%integrate) (apply 'definite-integral (cdr e)))
        ((has-noun e '%integrate) (with-parts 'with-integrals e))
        (t e)))

; y'' alone is a call without anything given, or the derivative of the formula y by its only letter.
(defun evaluate-call-of-call (tree)
  (let* ((is-alone (eq (caar tree) '|Derivative|)) (head (if is-alone tree (car tree)))
         (function (cadr head)) (given (if is-alone nil (mapcar 'evaluate (cdr tree)))))
    (unless (and (consp (car head)) (eq (caar head) '|Derivative|)) (refuse (if (eq (car head) '|List|) "part" "unknown") head))
    (cond ((and (symbolp function) (not (get function 'command)) (not (get function 'operator)))
           (simplifya (cons (list (function-of function (cdar head))) given) nil))
          ((and is-alone (consp function))
           (evaluate (list '|D| function (list '|List| (from-maxima (only-letter (evaluate function))) (cadar head)))))
          ((and (cdar head) (null (cddar head)) given (null (cdr given)))
           (let ((place '|place of it|))
             (with-signs-at place (car given)
               (lambda ()
                 (with-integrals
                   (derivative-at (evaluate-to-derive (called-with place function)) (variable-of place) (cadar head) (car given)))))))
          (t (refuse "unknown" head)))))
(mapc 'know-name '(|Function| |Slot|))
(defun called-with (letter function)
  (cond ((symbolp function) (list function letter))
        ((and (eq (car function) '|Function|) (null (cddr function))) (subst letter '(|Slot| 1) (cadr function) :test 'equal))
        ((eq (car function) '|Function|)
         (subst letter (if (consp (cadr function)) (cadadr function) (cadr function)) (caddr function)))
        (t (subst letter (from-maxima (only-letter (evaluate function))) function :test 'equal))))

; Functions of a number or a formula work on the entries of lists.
(defvar *of-entries* '(%sin %cos %tan %cot %sec %csc %asin %acos %atan %sinh %cosh %tanh %log mabs mfactorial $floor
                       $ceiling %round %gamma %erf |Sqrt| |Limit| |Series| |Normal| |InverseLaplaceTransform| |Numerator|
                       |Denominator| |Exponent| |CoefficientList| |PolynomialQuotient| |PolynomialRemainder| |Factor| |PrimeQ|
                       |NextPrime| |Prime| |Divisors| |FactorInteger| |Fibonacci|))
; Those of several numbers take lists entry by entry, as a sum does.
(defvar *of-several* '(|ArcTan2| |Binomial| |Mod|))
(defun entry-by-entry (head arguments &aux (lists (remove-if-not 'is-list arguments)))
  (need-one-length lists)
  (make-list-of
    (apply 'mapcar (lambda (&rest entries) (apply-head head entries))
           (mapcar (lambda (given) (if (is-list given) (cdr given) (make-list (length (cdar lists)) :initial-element given))) arguments))))

; Why maxima has given up: nearly always a division by zero.
(defun refuse-failure (head)
  (let ((text (if (and (consp $error) (stringp (cadr $error))) (cadr $error) "")))
    (cond ((or (search "number of arg" text) (search "expected" text)) (refuse "arguments" head))
          ((some (lambda (words) (search words text)) '("ivision by" "undefined" "domain of" "log(0)" "encountered")) (refuse "division"))
          (t (refuse "unsure")))))

; What a result only shows, such as 2^3 3^2 5, also in lists, is a plain value for all that is done with it.
(defun settled (value)
  (cond ((is-list value) (make-list-of (mapcar 'settled (cdr value))))
        ((is-call value 'factored) (product-of-all (cdr value)))
        ((is-call value 'written) (sum-of-all (cdr value)))
        (t value)))

; What maxima has been answered meanwhile doesn't hold any more behind it.
(defun apply-head (head arguments)
  (let ((result (catch 'macsyma-quit (unwind-protect (list 'done (applied head (if (eq head '|List|) arguments (mapcar 'settled arguments)))) (clearsign)))))
    (if (and (consp result) (eq (car result) 'done)) (cadr result) (refuse-failure head))))

(defun applied (head arguments)
  (let ((command (get head 'command)) (operator (get head 'operator)))
    (cond ((and (is-list (car arguments)) (or (member operator *of-entries*) (member head *of-entries*)))
           (make-list-of (mapcar (lambda (entry) (apply-head head (cons entry (cdr arguments)))) (cdar arguments))))
          ((and (cdr arguments) (member head *of-several*) (some 'is-list arguments)) (entry-by-entry head arguments))
          (command (apply-command head command arguments))
          ((eq operator 'mlist) (make-list-of arguments))
          (operator (checked (simplifya (cons (list operator) arguments) nil)))
          (t (simplifya (cons (list (function-of head)) arguments) nil)))))

(defun apply-command (head command arguments)
  (let ((result 'none) (count (length arguments)) (counts (get head 'counts)))
    (when (or (< count (car counts)) (and (cadr counts) (> count (cadr counts)))) (refuse "arguments" head))
    (handler-case (setq result (if (get head 'takes-all) (funcall command arguments) (apply command arguments)))
      (error (condition) (setq result (list 'failed (princ-to-string condition)))))
    (when (and (consp result) (eq (car result) 'failed)) (refuse "failed" head (cadr result)))
    result))

(defun checked (value)
  (if (and (consp value) (member (caar value) '(%tan %sec %csc %cot)) (not (has-variables value)) (null (number-at value)))
      (refuse "division")
      value))

; Back from maxima.

(defun from-maxima (expression)
  (cond ((integerp expression) expression)
        ((floatp expression) (if (= expression expression) expression '|Indeterminate|))
        ((stringp expression) expression)
        ((eq expression t) '|True|)
        ((null expression) '|False|)
        ((eq expression '$minf) '(|Times| -1 |Infinity|))
        ((symbolp expression) (or (get expression 'head) (constant-symbol expression)))
        (t (call-from-maxima (caar expression) (cdr expression) expression))))

; Constants that maxima has chosen: %k1, %z2, %r3, and %c where there is only one. They are numbered behind those that the
; request has from former results, and behind letters of its own that look the same, such as c_1.
(defvar *last-constant* 0)
(defun constant-symbol (symbol)
  (list '|C| (+ *last-constant* (cond ((eq symbol '$%c) 1) ((index-of-constant symbol)) (t (refuse "unsure"))))))
(defun is-constant-of-result (tree) (and (consp tree) (eq (car tree) '|C|) (integerp (cadr tree)) (not (calls-c *functions*))))
(defun calls-c (tree) (and (consp tree) (or (eq (car tree) '|C|) (some 'calls-c (cdr tree)))))
(defun last-constant (tree)
  (cond ((symbolp tree)
         (or (and (eql (search "c`" (symbol-name tree)) 0) (parse-integer (symbol-name tree) :start 2 :junk-allowed t)) 0))
        ((atom tree) 0)
        ((is-constant-of-result tree) (cadr tree))
        (t (loop for part in tree maximize (last-constant part)))))
; Its number, or nil.
(defun index-of-constant (symbol)
  (and (symbolp symbol) symbol
       (let ((head (get symbol 'head)))
         (if head (and (is-constant-of-result head) (cadr head))
             (let* ((name (symbol-name symbol)) (digits (position-if 'digit-char-p name)))
               (and digits (> digits 1) (char= (char name 1) #\%) (parse-integer name :start digits)))))))
; Everybody knows what those of differential equations stand for.
(defun note-constants (e)
  (cond ((consp e) (mapc 'note-constants (cdr e)))
        ((index-of-constant e)
         (case (char-downcase (char (symbol-name e) 2)) (#\z (note "whole" (constant-symbol e))) (#\r (note "any" (constant-symbol e)))))))
(defun constants-of (e) (if (atom e) (and (index-of-constant e) (list (index-of-constant e))) (mapcan 'constants-of (cdr e))))

; Nothing comes of an empty field among measured values: less 10 it would read as -10.
(defun with-gaps (tree)
  (let ((texts (texts-in tree)))
    (cond ((or (null texts) (stringp tree)) tree)
          ((member "" texts :test 'equal) "")
          (t (mapcar 'with-gaps tree)))))
(defun texts-in (tree)
  (cond ((stringp tree) (list tree))
        ((or (atom tree) (eq (car tree) '|Real|)) nil)
        ((member (car tree) '(|List| |Greater| |GreaterEqual| |Less| |LessEqual|)) (list tree)) ; what holds is no value
        (t (mapcan 'texts-in tree))))

; Debian's Lisp takes long for SOME in a long list: it counts to each item from the first.
(defun call-from-maxima (operator arguments expression)
  (case operator
    (mplus (cons '|Plus| (cond ((loop for term in arguments thereis (is-order term)) (mapcar 'from-maxima (in-rising-powers arguments)))
                               ((is-long expression) (mapcar 'long-sum-term (reverse arguments)))
                               (t (mapcar 'from-maxima (in-order-of-terms arguments))))))
    (mtimes (product-tree arguments))
    (mexpt (power-tree (car arguments) (cadr arguments)))
    (factored (if (cdr arguments) (cons '|Times| (mapcar 'from-maxima arguments)) (from-maxima (car arguments))))
    (root `(|Power| ,(car arguments) ,(fraction-tree (numerator (cadr arguments)) (denominator (cadr arguments)))))
    (written (cons '|Plus| (mapcar 'from-maxima arguments)))
    (rat (fraction-tree (car arguments) (cadr arguments)))
    (bigfloat (list '|Real| (digits-text expression)))
    (%log (list '|Log| (from-maxima (car arguments))))
    (%atan (list '|ArcTan| (from-maxima (car arguments))))
    ((%atan2 $atan2) (list '|ArcTan| (from-maxima (cadr arguments)) (from-maxima (car arguments))))
    (rule (cons '|Rule| (mapcar 'from-maxima arguments)))
    ($matrix (cons '|List| (mapcar 'from-maxima arguments)))
    ((%li $li) (refuse "unsure"))
    (mqapply (cons (or (get (caaar arguments) 'indexed-head) (refuse "unsure"))
                   (mapcar 'from-maxima (cons (cadar arguments) (cdr arguments)))))
    (t (let ((head (get operator 'head)))
         (cond ((null head) (refuse "unsure"))
               ((and (consp head) (null arguments)) head)
               (t (cons head (mapcar 'from-maxima arguments))))))))

(defun fraction-tree (numerator denominator)
  (if (< numerator 0) `(|Times| -1 ,(- numerator) (|Power| ,denominator -1)) `(|Times| ,numerator (|Power| ,denominator -1))))

(defun power-tree (base exponent)
  (cond ((and (integerp base) (> base 0) (is-call exponent 'rat)) (product-tree (list (list '(mexpt) base exponent))))
        ((equal exponent '((rat simp) 1 2)) (list '|Sqrt| (from-maxima base)))
        ((and (is-call exponent 'rat) (< (cadr exponent) 0)) `(|Power| ,(power-tree base (times -1 exponent)) -1))
        (t (list '|Power| (from-maxima base) (from-maxima exponent)))))

(defun is-negative-power (factor)
  (and (is-call factor 'mexpt)
       (let ((exponent (caddr factor)))
         (or (and (numberp exponent) (< exponent 0)) (and (is-call exponent 'rat) (< (cadr exponent) 0))))))

(defun is-number-raised (e) (and (is-call e 'mexpt) (is-rational (cadr e)) (plusp (fraction-from (cadr e))) (has-variables (caddr e))))
; Powers of numbers to the same letters are one, as they were typed: 20^(1-n) 21^n is 20 (21/20)^n. Not those of negative ones:
; (-3)^-x is another root than (-1/3)^x.
(defun with-powers-collected (factors)
  (let ((number 1) (joined nil) (others nil))
    (dolist (factor factors)
      (let ((exponent (and (is-number-raised factor) ($expand (caddr factor)))))
        (if (null exponent) (push factor others)
            (let* ((base (fraction-from (cadr factor))) (terms (terms-in exponent))
                   (whole (or (find-if 'integerp terms) 0)) (rest (difference exponent whole)) (is-minus (has-minus rest))
                   (power (if is-minus (times -1 rest) rest)) (row (assoc power joined :test 'alike1)) (part (if is-minus (/ 1 base) base)))
              (setq number (* number (expt base whole)))
              (if row (setf (cdr row) (* (cdr row) part)) (push (cons power part) joined))))))
    (if (null joined) factors
        (append (if (= number 1) nil (list (number-of number))) (nreverse others)
                (mapcar (lambda (row) (list '(mexpt simp) (number-of (cdr row)) (car row))) joined)))))

; Roots of numbers stand above the line, and are one root: 2^(-1/2) is Sqrt[2]/2.
(defun product-tree (factors)
  (let ((number 1) (root 1) (others nil))
    (dolist (factor (with-powers-collected factors))
      (cond ((is-rational factor) (setq number (* number (fraction-from factor))))
            ((and (is-call factor 'mexpt) (integerp (cadr factor)) (> (cadr factor) 0) (is-call (caddr factor) 'rat))
             (multiple-value-bind (whole rest) (floor (fraction-from (caddr factor)))
               (setq number (* number (expt (cadr factor) whole)))
               (if (= rest 1/2) (setq root (* root (cadr factor)))
                   (push (list '(root) (cadr factor) rest) others))))
            (t (push factor others))))
    (multiple-value-bind (whole rest) (square-within root)
      (multiple-value-bind (signed-number signed-others) (with-sign-inside (* number whole) (nreverse others))
        (written-product signed-number rest (in-order-of-factors signed-others))))))
; The root of 18 is 3 Sqrt[2].
(defun square-within (n)
  (let ((whole 1))
    (loop for d from 2 to 1000 while (<= (* d d) n)
          do (loop while (zerop (mod n (* d d))) do (setq n (/ n (* d d)) whole (* whole d))))
    (values whole n)))

(defun written-product (number root others)
  (let* ((above (remove-if 'is-negative-power others)) (below (remove-if-not 'is-negative-power others))
         (top (abs (numerator number))) (bottom (denominator number)) (is-quotient (or below (/= bottom 1)))
         (trees (append (cond ((and (= top 1) (or above (/= root 1))) nil)
                              (is-quotient (list top))
                              (t (list (numerator number))))
                        (unless (= root 1) `((|Sqrt| ,root)))
                        (mapcar 'from-maxima above)
                        (unless (= bottom 1) `((|Power| ,bottom -1)))
                        (mapcar 'from-maxima below)))
         (signed (if (and (< number 0) (not (eql (car trees) (numerator number)))) (cons -1 trees) trees)))
    (if (cdr signed) (cons '|Times| signed) (car signed))))

; A minus before a difference turns it round: -(b - a) is a - b.
(defun with-sign-inside (number factors)
  (let ((sum (and (< number 0) (find-if 'takes-sign factors))))
    (if (null sum) (values number factors)
        (values (- number)
                (substitute (if (is-call sum 'mplus) (negated sum) (list '(mexpt) (negated (cadr sum)) (caddr sum))) sum factors)))))
(defun takes-sign (factor)
  (let ((sum (cond ((is-call factor 'mplus) factor) ((and (is-call factor 'mexpt) (is-call (cadr factor) 'mplus) (eql (caddr factor) -1)) (cadr factor)))))
    (and sum (or (some 'has-minus (cdr sum)) (and (is-call factor 'mplus) (some 'is-root (cdr sum)))))))
(defun negated (sum) (cons '(mplus) (mapcar (lambda (term) (times -1 term)) (cdr sum))))
(defun is-root (term)
  (or (and (is-call term 'mexpt) (is-call (caddr term) 'rat) (has-variables term)) (and (is-call term 'mtimes) (some 'is-root (cdr term)))))

; The order in which books write. In sums higher powers stand first, and a number last; in products a number stands
; first, and brackets last.

(defun degree-of (term)
  (cond ((is-call term 'mexpt)
         (cond ((integerp (caddr term)) (* (caddr term) (degree-of (cadr term))))
               ((is-call (caddr term) 'rat) (* (fraction-from (caddr term)) (degree-of (cadr term))))
               (t (if (has-variables term) 1/2 0))))
        ((is-call term 'mtimes) (let ((sum 0)) (dolist (factor (cdr term) sum) (incf sum (degree-of factor)))))
        ((is-call term 'mplus) (reduce 'max (mapcar 'degree-of (cdr term))))
        ((symbolp term) (if (has-variables term) 1 0))
        ((atom term) 0)
        (t (if (has-variables term) 1/2 0))))

(defun is-variable (symbol) (and (symbolp symbol) symbol (not (get symbol 'is-constant)) (get symbol 'head)))
(dolist (row *constants*) (when (cadr row) (setf (get (cadr row) 'is-constant) t)))
(defun has-variables (expression)
  (if (atom expression) (is-variable expression)
      (or (is-unknown-function expression) (some 'has-variables (cdr expression)))))
; Also those for any number, as the c₁ of a solution.
(defun has-letters (expression) (or (has-variables expression) (constants-of expression)))

(defun has-minus (term)
  (or (and (realp term) (< term 0)) (and (is-call term 'rat) (< (cadr term) 0))
      (and (is-call term 'mtimes) (has-minus (cadr term)))))

; The letters of a term, in order and as often as their powers say, decide where it stands among its equals.
(defun letters-of (term)
  (cond ((is-variable term) (list (symbol-name term)))
        ((atom term) nil)
        ((and (is-call term 'mexpt) (integerp (caddr term)) (< 0 (caddr term) 20))
         (let ((letters (letters-of (cadr term)))) (loop repeat (caddr term) append letters)))
        (t (sort (loop for part in (cdr term) append (letters-of part)) 'string<))))
(defun come-before (a b)
  (loop
    (cond ((null b) (return (and a t)))
          ((null a) (return nil))
          ((string/= (car a) (car b)) (return (and (string< (car a) (car b)) t))))
    (pop a) (pop b)))

(defvar *rises* nil "Whether lower powers stand first, as in a series.")

; The letter that has the highest power in a sum leads its terms: x^2 + p x + q. In a^2 + 2 a b + b^2 none does.
(defun leader-of (terms)
  (let ((highest 1) (leader nil))
    (dolist (term terms leader)
      (dolist (factor (factors-in term))
        (when (and (is-call factor 'mexpt) (is-variable (cadr factor)) (integerp (caddr factor)))
          (cond ((> (caddr factor) highest) (setq highest (caddr factor) leader (cadr factor)))
                ((and (= (caddr factor) highest) (not (eq (cadr factor) leader))) (setq leader nil))))))))
(defun power-in (term letter)
  (cond ((eq term letter) 1)
        ((is-call term 'mtimes) (reduce '+ (mapcar (lambda (factor) (power-in factor letter)) (cdr term))))
        ((and (is-call term 'mexpt) (eq (cadr term) letter) (integerp (caddr term))) (caddr term))
        (t 0)))

; Terms with constants of integration stand last, imaginary ones behind real ones, and roots behind letters.
(defun keys-of-term (term leader)
  (let ((constants (constants-of term)) (power (if leader (power-in term leader) 0)))
    (list (if constants (apply 'max constants) 0) (if (involves term '$%i) 1 0) (if *rises* power (- power))
          (if *rises* (degree-of term) (- (degree-of term))) (if (is-root term) 1 0) (letters-of term)
          (if (is-rational term) 0 (if (is-call term 'mtimes) 2 1)))))
(defun stands-before (a b)
  (loop for x in a for y in b
        do (cond ((listp x) (cond ((come-before x y) (return t)) ((come-before y x) (return nil))))
                 ((< x y) (return t))
                 ((> x y) (return nil)))))

; Thousands of terms nobody reads through: maxima's own order is good enough for them, backwards, and products of
; letters need no second look.
(defconstant most-sorted-terms 300)
(defun is-long (sum) (and (is-call sum 'mplus) (nthcdr most-sorted-terms (cdr sum))))
(defun long-sum-term (term)
  (let ((factors (and (is-call term 'mtimes) (mapcar 'plain-factor (cdr term)))))
    (if (and factors (not (member nil factors))) (cons '|Times| factors) (from-maxima term))))
(defun plain-factor (factor)
  (cond ((integerp factor) factor)
        ((symbolp factor) (get factor 'head))
        ((and (eq (caar factor) 'mexpt) (symbolp (cadr factor)) (typep (caddr factor) '(integer 2)))
         (let ((head (get (cadr factor) 'head))) (and head (list '|Power| head (caddr factor)))))))

(defun in-order-of-terms (terms)
  (let* ((leader (leader-of terms))
         (sorted (mapcar 'cdr (stable-sort (mapcar (lambda (term) (cons (keys-of-term term leader) term)) (reverse terms)) 'stands-before :key 'car))))
    (if (and (= (length sorted) 2) (has-minus (car sorted)) (not (has-minus (cadr sorted)))
             (not (is-root (cadr sorted))) (not (involves (cadr sorted) '$%i)) (null (constants-of (cadr sorted))))
        (reverse sorted)
        sorted)))

; Letters stand in the order in which the products of the request have them: b x, also where a x^2 has come before.
(defvar *places* 0)
(defun place-of (factor)
  (let ((letter (if (is-call factor 'mexpt) (cadr factor) factor))) (or (and (symbolp letter) (get letter 'place)) 0)))
(defun factors-written (tree) (if (and (consp tree) (eq (car tree) '|Times|)) (mapcan 'factors-written (cdr tree)) (list tree)))
(defun number-letters (tree &key (later 0) behind)
  (cond ((and (consp tree) (eq (car tree) '|Times|))
         (loop for (factor . others) on (factors-written tree) do (number-letters factor :later later :behind others)))
        ((and (consp tree) (symbolp (car tree)) (or (get (car tree) 'command) (get (car tree) 'operator)))
         (dolist (part (cdr tree)) (number-letters part :later later :behind behind)))
        ((and (consp tree) (consp (car tree)) (eq (caar tree) '|Derivative|)) (number-letters (cadr tree))) ; y', without a variable
        ; The variable of a function stands behind other letters: k t, where f[t] is wanted.
        ((consp tree) (dolist (part (cdr tree)) (number-letters part :later 1000)))
        ((and tree (symbolp tree) (not (get tree 'constant)))
         (let ((variable (variable-of tree)))
           (unless (get variable 'place)
             (incf *places*)
             (let ((next (first-place behind))) (setf (get variable 'place) (if next (- next (expt 2 (- *places*))) (+ later *places*)))))))))
(defun first-place (tree)
  (if (consp tree) (some 'first-place tree) (and tree (symbolp tree) (not (get tree 'constant)) (get (variable-of tree) 'place))))
(defun forget-places (tree)
  (cond ((consp tree) (mapc 'forget-places tree)) ((and tree (symbolp tree)) (remprop (variable-of tree) 'place))))

(defun rank-of-factor (factor)
  (let ((base (if (is-call factor 'mexpt) (cadr factor) factor)))
    (cond ((is-call factor 'root) 0)
          ((eq factor '$%i) 2)
          ((constants-of factor) 2)
          ((not (has-variables factor)) (if (is-call factor 'mplus) 1 0))
          ((atom base) (if (or (eq base '$%e) (and (consp factor) (has-variables (caddr factor)))) 4 3))
          ((is-call base 'mplus) 6)
          (t 5))))
(defun constant-term (factor)
  (let* ((sum (if (is-call factor 'mexpt) (cadr factor) factor)) (number (and (is-call sum 'mplus) (find-if 'is-rational (cdr sum)))))
    (if number (abs (fraction-from number)) 0)))
(defun keys-of-factor (factor)
  (let ((rank (rank-of-factor factor)))
    (if (= rank 6) (list rank (degree-of (if (is-call factor 'mexpt) (cadr factor) factor)) (constant-term factor)) (list rank (if (= rank 3) (place-of factor) 0) 0))))
(defun in-order-of-factors (factors)
  (mapcar 'cdr (stable-sort (mapcar (lambda (factor) (cons (keys-of-factor factor) factor)) factors) 'stands-before :key 'car)))

; Decimals.

; 3.14`3 for pi, rounded once: 0.12349 is 0.123 to three digits.
; Millions of digits before or behind the point, as of e^(10^6), would take minutes: a power of ten is taken out first.
(defun digits-text (number)
  (let* ((size (caddr number)) (outside (if (< (abs size) 10000) 0 (floor (* size 0.30103d0))))
         (exact (abs (fraction-in (if (zerop outside) number (with-many-digits `((mtimes) ,number ((mexpt) 10 ,(- outside))) nil (+ 30 *digits*))))))
         (power (floor (* (- (integer-length (numerator exact)) (integer-length (denominator exact))) 0.30103d0))))
    (if (zerop exact) "0."
        (let ((whole 0))
          (loop while (>= exact (expt 10 (1+ power))) do (incf power))
          (loop while (< exact (expt 10 power)) do (decf power))
          (setq whole (round (* exact (expt 10 (- *digits* 1 power)))))
          (when (= whole (expt 10 *digits*)) (incf power)) ; 0.9999
          (incf power outside)
          (let ((text (string-right-trim "0" (princ-to-string whole))))
            (format nil "~a~a.~a`~a~a" (if (minusp (cadr number)) "-" "") (char text 0) (subseq text 1) *digits* (if (zerop power) "" (format nil "*^~a" power))))))))

(defun to-decimals (expression)
  (cond ((or (is-call expression 'mlist 'mequal 'rule 'written '$matrix 'mlessp 'mgreaterp 'mleqp 'mgeqp))
         (cons (car expression) (mapcar 'to-decimals (cdr expression))))
        ((or (is-unit expression) (is-index expression)) expression)
        ((not (or (has-letters expression) (has-noun expression '$order))) (decimal-value expression))
        ((atom expression) expression)
        ((is-call expression 'mexpt)
         (destructuring-bind (base exponent) (cdr expression)
           (raised (if (eq base '$%e) base (to-decimals base)) (if (is-plain-exponent exponent) exponent (to-decimals exponent)))))
        ((is-unknown-function expression)
         (cons (car expression) (mapcar (lambda (given) (if (is-call given 'rat 'mlist) (to-decimals given) given)) (cdr expression))))
        ((is-call expression 'mtimes) ; a minus is a sign, and no number
         (let ((whole (with-number-inside expression)))
           (if (is-call whole 'mtimes)
               (product-of-all (mapcar (lambda (factor) (if (eql factor -1) -1 (to-decimals factor))) (with-powers-collected (cdr whole))))
               (to-decimals whole))))
        (t (with-parts 'to-decimals expression))))
; Sums of decimals have large whole numbers: -3*^-21 (8*^21 y - 2*^22) is 60 - 24 y. In 0.5 (x + 2), x has none.
(defun with-number-inside (product)
  (flet ((number-in (e) (product-of-all (remove-if 'has-letters (factors-in e)))))
    (let* ((number (number-in product)) (others (remove-if-not 'has-letters (cdr product))) (sums (remove-if-not (lambda (e) (is-call e 'mplus)) others)))
      (if (or (integerp number) (null sums) (cdr sums) (some (lambda (term) (member (number-in term) '(1 -1))) (cdar sums))) product
          (product-of-all (cons (sum-of-all (mapcar (lambda (term) (times number term)) (cdar sums))) (remove (car sums) others)))))))
; A square root has a sign of its own.
(defun is-plain-exponent (x) (or (integerp x) (and (is-call x 'rat) (= (caddr x) 2) (= (abs (cadr x)) 1))))
(defun is-unit (expression) (member expression '($%i $inf $minf $infinity $und $ind t nil)))

; Calculated with more digits than are shown, until those are the same twice. What numbers have been found is not
; known to more digits than theirs. Differences that stay nothing are 0, and what still changes has no value: 1/(sin(5)^2 + cos(5)^2 - 1)
; was -9 10^15.
(defvar *digits* nil)
(defun decimal-value (expression)
  (let* ((digits (and (not (holds-double expression)) *digits*)) (wanted (or digits 16)) (value (sure-decimals expression wanted)))
    (cond ((null value) expression)
          ((or (floatp value) (complexp value)) (maxima-number value))
          ((or digits (is-beyond-doubles value))
           (setq *digits* wanted)
           value)
          (t (fpprec1 nil 16) ($float value)))))
(defun is-beyond-doubles (value) (let ((bits (size-in-bits value))) (and bits (/= bits bits-of-zero) (> (abs bits) 1000))))
(defun holds-double (e) (or (floatp e) (and (consp e) (some 'holds-double (cdr e)))))
(defun sure-decimals (expression wanted)
  (let ((former nil) (most-digits (+ (if (is-special expression) 100 1000) (* 2 wanted))))
    (loop for digits = (+ wanted 15) then (* 2 digits)
          do (let ((value (let (($fpprec digits)) (attempt (fpprec1 nil digits) (as-bigfloat expression)))))
               (cond ((is-rational expression) (return value))
                     ((null (and value (size-in-bits value)))
                      (let ((short (and (is-special expression) (sure-double-at expression))))
                        (when (or short (> digits most-digits)) (return short)))) ; nil as of 1/0
                     ((and former (> (- (size-in-bits value) (size-in-bits (difference value former))) (* 3.33 wanted)))
                      (return (without-noise value former)))
                     ((> digits most-digits) (return (and (< (size-in-bits value) (- digits)) 0))))
               (setq former value)))))
; Maxima has Bessel functions and others for doubles alone. What is left of a difference of them has fewer digits, and one of which
; none is left tells nothing of what it stands in.
(defun sure-double-at (e &aux (value (number-at e)) (noise (noise-of-sum e)))
  (cond ((or (null value) (some (lambda (part) (parts-where (lambda (e) (<= (abs (or (number-at e) 1d300)) (noise-of-sum e))) part)) (cdr e))) nil)
        ((< noise (* 1d-14 (abs value))) value)
        (t (let ((*doubt* noise)) (in-sure-digits value)))))
(defun noise-of-sum (e) (if (is-call e 'mplus) (* 1d-15 (reduce '+ (cdr e) :key (lambda (term) (abs (or (number-at term) 0))))) -1))
; The angle of a root of a negative number comes with a root of 3.
; Parts come first: of roots within roots maxima takes seconds to find them at once, and of arcsin(-10^15) for ever.
(defun as-bigfloat (e)
  (let ((value ($bfloat (cond ((is-call e 'mplus 'mtimes) (with-parts 'as-bigfloat e))
                              ((is-call e 'mexpt) (raised (as-bigfloat (cadr e)) (if (is-rational (caddr e)) (caddr e) (as-bigfloat (caddr e)))))
                              ((and (consp e) (get (caar e) 'calculation)) (call-of (caar e) (as-bigfloat (cadr e))))
                              (t e)))))
    (if (or (is-call value 'bigfloat) (is-special value)) value ($bfloat ($rectform value))))) ; parts of 2.5! grow without an end
; A real number that comes of complex ones has an imaginary part of nothing but last digits, which more digits change.
(defun without-noise (value former)
  (flet ((part (x before) (if (or (eql x 0) (> (+ 9 (size-in-bits (difference x before))) (size-in-bits x))) 0 x)))
    (plus (part ($realpart value) ($realpart former)) (times '$%i (part ($imagpart value) ($imagpart former))))))
; The power of two above the larger part of a complex number; nil for what is none.
(defconstant bits-of-zero (- (expt 10 1000)))
(defun size-in-bits (value)
  (let ((parts (mapcar '$bfloat (list ($realpart value) ($imagpart value))))) ; that of 2.5 + i is 1
    (and (every (lambda (part) (is-call part 'bigfloat)) parts)
         (loop for part in parts maximize (if (zerop (cadr part)) bits-of-zero (caddr part))))))

; Questions of maxima. What is known answers them; otherwise whoever has asked is asked.

; In "Is n an integer?" the last word is a symbol.
(defun question-text (question)
  (with-output-to-string (text)
    (dolist (part (cdr question)) (when (or (stringp part) (eq part 'integer)) (princ (string-downcase part) text)))))

(defun retrieve (question flag)
  (declare (ignore flag))
  (let* ((text (question-text question)) (others (remove-if 'stringp (cdr question))) (subject (car others)))
    (cond ((search "positive, negative or zero" text) (answer-of subject '(($positive mgreaterp) ($negative mlessp) ($zero mequal))))
          ((search "positive or negative" text) (answer-of subject '(($positive mgreaterp) ($negative mlessp))))
          ((search "zero or nonzero" text) (answer-of subject '(($nonzero mnotequal) ($zero mequal))))
          ((search "positive or zero" text) (answer-of subject '(($positive mgreaterp) ($zero mequal))))
          ((and *is-generic* (search "negative or zero" text)) '$negative)
          ((search "equal to" text) (answer-of (difference (car others) (cadr others)) '(($no mnotequal) ($yes mequal))))
          ((search "integer" text) (answer-of subject '(($no |NotElement|) ($yes |Element|))))
          (t (refuse "unsure")))))

(defun assumption-tree (subject relation)
  (if (member relation '(|Element| |NotElement|))
      (list relation (from-maxima subject) '|Integers|)
      (list (get relation 'head) (from-maxima subject) 0)))

; Factors with a lasting sign need no question: of b (1 + a^2) that of b is left.
(defun with-open-signs (e) (product-of-all (mapcar (lambda (factor) (or (lasting-sign factor) factor)) (factors-in e))))
; The first of the answers is the one for letters without a special value, and the second that for the other sign.
(defun answer-of (subject answers)
  (let* ((subject (if (assoc '$positive answers) (with-open-signs subject) subject))
         (known (assoc (case subject (1 '$positive) (-1 '$negative) (0 '$zero)) answers))
         (trees (and (or (not *is-generic*) (can-be-shown subject)) ; s - 1 where maxima transforms e^t by a letter s of its own
                     (mapcar (lambda (answer) (assumption-tree subject (cadr answer))) answers))))
    (when known (return-from answer-of (car known)))
    (when (realp subject) (refuse "unsure")) ; maxima asks whether a is positive or zero where a <= 0
    (loop for answer in answers for tree in trees
          do (when (member tree *answered* :test 'equal) (return-from answer-of (car answer))))
    (if (or *is-generic* (some (lambda (letter) (get letter 'stands-for-part)) (variables-in subject))) ; which nobody knows
        (car (if (and (assoc '$negative answers) (functionp *is-generic*) (funcall *is-generic* subject)) (cadr answers) (car answers)))
        (let ((letter (and (has-noun subject '%atan2 '$atan2) (find-if 'has-open-sign (variables-in subject)))))
          (throw 'asked (cons '|Question| (if letter (mapcar (lambda (answer) (assumption-tree letter (cadr answer))) answers) trees)))))))
; In place of a letter's angle, which is 0 or π, people are asked for its sign.
(defun has-open-sign (letter) (not (member (attempted '$sign letter) '($pos $neg $zero))))

; For a value that holds where all letters are positive: people are asked for the sign of one with which it fails where that
; is negative. Nil where there is none.
(defun ask-for-signs (e x holds)
  (flet ((fails-below-0 (letter)
           (let ((*assumptions* (cons (call-of 'mlessp letter 0) *assumptions*))) (not (funcall holds)))))
    (let ((letter (and (not *is-generic*) (funcall holds)
                       (find-if (lambda (v) (and (has-open-sign v) (fails-below-0 v))) (remove x (variables-in e))))))
      (and letter (answer-of letter '(($positive mgreaterp) ($negative mlessp)))))))

; Letters are real numbers, and whole ones where that is said.
(defun in-domain (relation x domain)
  (case (and (symbolp domain) (get domain 'head))
    (|Complexes| (refuse "complex-letter"))
    ((|Integers| |Rationals| |Reals|) (list (list (function-of relation) 'simp) x domain))
    (t (refuse "unknown" (from-maxima domain)))))
(define |Element| (x domain) (in-domain '|Element| x domain))
(define |NotElement| (x domain) (in-domain '|NotElement| x domain))
(defun be-whole (letter) (attempted '$declare letter '$integer))
(defun suppose (tree)
  (when (eq tree '|True|) (return-from suppose))
  (unless (and (consp tree) (member (car tree) '(|And| |Or| |Not| |List| |Element| |NotElement| |Equal| |Unequal| |Less| |LessEqual|
                                                 |Greater| |GreaterEqual|)))
    (refuse "condition" tree)) ; n in Integers is a product
  (push tree *answered*)
  (case (car tree)
    ((|And| |List|) (mapc 'suppose (cdr tree)))
    (|Element| (when (eq (caddr tree) '|Integers|) (be-whole (evaluate (cadr tree)))))
    (|NotElement|)
    (t (if (cdddr tree)
           (loop for (a b) on (cdr tree) while b do (suppose (list (car tree) a b)))
           (let ((fact (evaluate tree)))
             (push fact *assumptions*)
             (attempted '$assume (if (is-call fact 'mequal) (cons '($equal) (cdr fact)) fact)))))))

; Parts of maxima that take a second to load, when they are needed.
(defvar *later* '("to_poly_solve" "simplify_sum" "orthopoly" "linearalgebra" "matrixexp" "grobner"))
(defun need (package)
  (when (member package *later* :test 'equal)
    (setq *later* (remove package *later* :test 'equal))
    (let ((settings (list $domain $m1pbranch $logexpand)))
      (attempted '$load package)
      (setq $domain (first settings) $m1pbranch (second settings) $logexpand (third settings)))))

; All of the engine stands beside this file.
(defvar *parts* '("points" "rearranging" "equations" "real-solutions" "systems" "inequalities" "derivatives" "pieces" "integrals" "quadrature"
                  "limits" "sums" "extremes" "transforms" "differential" "lists" "fits"))
(dolist (part *parts*)
  (load (merge-pathnames (concatenate 'string part ".lisp") *load-pathname*)))

; Serving.

; Of decimals, too, these have no point.
(defvar *counts* '(|Ceiling| |Exponent| |Floor| |MatrixRank| |Quotient| |Round|))
; Maxima compares each letter of a polynomial with all that it had before: varlist and genvar.
(defun answer (tree assumptions)
  (let ((*assumptions* nil) (*answered* nil) (*has-decimals* nil) (*notes* nil) (*digits* nil) (*is-generic* nil) (*rises* nil) (*antiderivatives* nil)
        (varlist nil) (genvar nil) (*standard-output* (make-broadcast-stream)))
    (catch 'asked
      (let ((reason
              (catch 'refused
                (mapc 'suppose assumptions)
                (setq *has-decimals* nil *places* 0 *texts* 0 $%rnum 0 *last-constant* (last-constant tree))
                (number-letters tree)
                (let ((value (evaluate tree)))
                  (when (integerp *has-decimals*) (setq *digits* *has-decimals*))
                  (setq value (cond ((and (consp tree) (member (car tree) *counts*) (every 'integerp (if (is-list value) (cdr value) (list value)))) value)
                                    (*has-decimals* (to-decimals (settled value)))
                                    (t (tidy-numbers value))))
                  (note-constants value)
                  (return-from answer (list* '|Value| (with-gaps (from-maxima value)) (mapcar (lambda (note) (cons '|Message| note)) (reverse *notes*))))))))
        (list* '|Message| reason)))))

(defun write-tree (tree stream) (let ((*package* (find-package :names))) (prin1 tree stream)))

; The kernel has descriptors of its own for this, which all that reads and prints leaves alone.
(defun serve ()
  (let ((in (or (ignore-errors (open "/dev/fd/3")) *standard-input*))
        (out (or (ignore-errors (open "/dev/fd/4" :direction :output :if-exists :append)) *standard-output*))
        (*read-default-float-format* 'double-float) (*print-pretty* nil) (*print-length* nil) (*print-level* nil))
    (loop
      (let* ((request (let ((*package* (find-package :names)) (*readtable* *tree-readtable*))
                        (read in nil 'end)))
             (result nil))
        (when (eq request 'end) (return))
        (attempted '$supcontext (gensym)) ; under a name that comes back maxima would go on with old facts about sums
        (setq result (catch 'macsyma-quit
                       (handler-case (answer (car request) (cadr request))
                         (error (condition) (list '|Message| "failed" (princ-to-string condition))))))
        (loop repeat 100 until (eq $context '$initial) do (attempted '$killcontext $context)) ; some of its packages leave theirs
        (forget-places (car request))
        (write-tree (if (consp result) result (cons '|Message| (catch 'refused (refuse-failure nil)))) out)
        (terpri out)
        (finish-output out)))))

; A program that begins to serve at once, compiled, with all that is needed later. Other Lisps than Debian's go without.
(defun save-program (file)
  (declare (ignorable file))
  #+gcl (progn (mapc 'need *later*)
               (dolist (part (cons "engine" *parts*)) (load (compile-file (concatenate 'string part ".lisp"))))
               (setq si::*top-level-hook* (lambda () (setq *package* (find-package :maxima)) (serve) (si::bye)))
               (si::save-system file)))
